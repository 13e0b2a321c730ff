/** Timers of a page in the background run only once a minute at times; messages arrive at once. */
export async function givePageItsTurn(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  await new Promise((resolve) => {
    port1.onmessage = resolve;
    port2.postMessage(null);
  });
  port1.close();
}

const ITEMS_IN_A_ROW = 100;

/** The result for each item. Among many the page gets its turn again and again, so that no press waits for all of them. */
export async function mapInTurns<Item, Result>(
  items: readonly Item[],
  map: (item: Item) => Result,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const [index, item] of items.entries()) {
    if (index > 0 && index % ITEMS_IN_A_ROW === 0) await givePageItsTurn();
    results.push(map(item));
  }
  return results;
}
