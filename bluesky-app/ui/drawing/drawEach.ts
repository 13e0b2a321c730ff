/** Draws every item by itself, so that one which can't be drawn is missing alone. */
export function drawEach<Item, Drawn>(
  items: readonly Item[],
  draw: (item: Item, position: number) => Drawn,
): Drawn[] {
  return items.flatMap((item, position) => {
    try {
      return [draw(item, position)];
    } catch (error) {
      console.error("An item can't be drawn", error, item);
      return [];
    }
  });
}
