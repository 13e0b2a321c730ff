/*
 * Drags the first of three rows in a real browser, with pointer events made by hand, and follows
 * it through the whole path: press, moves, drop. The order lives in the state of Letters, so the
 * text of the list changes only when the drop has reached onReorder. Steps wait for each other by
 * polling, because the page draws between events.
 */
import "../tokens.css";
import "../base.css";
import { useState } from "react";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { SortableList, SortableRow } from "./SortableList.tsx";

function Letters() {
  const [items, setItems] = useState([{ id: "a" }, { id: "b" }, { id: "c" }]);
  return (
    <main style={{ padding: 100 }}>
      <SortableList items={items} onReorder={setItems}>
        {({ id }) => (
          <SortableRow key={id} id={id} label={`Move ${id}`}>
            {id}
          </SortableRow>
        )}
      </SortableList>
    </main>
  );
}

test("a row that is dragged far away stays in its list, and lands at the end of it", async () => {
  await render(<Letters />);
  const handle = page.getByRole("button", { name: "Move a" }).element();
  const row = handle.closest(".sortable-row");
  const list = handle.closest(".sortable-list");
  const readOrder = () => list?.textContent;
  const { x, y } = handle.getBoundingClientRect();
  const point = (type: string, target: EventTarget, distance: number) =>
    target.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        isPrimary: true,
        button: 0,
        clientX: x + distance,
        clientY: y + distance,
      }),
    );
  point("pointerdown", handle, 0);
  await expect
    .poll(() => {
      // Sent again at each poll: the move that passes the 4 pixels of dragDistance only starts the
      // drag, and a later one shifts the row. The way of 400 pixels is then cut to what is left
      // below the row.
      point("pointermove", document, 400);
      return row?.getBoundingClientRect().bottom;
    })
    .toBeCloseTo(list?.getBoundingClientRect().bottom ?? 0);
  expect(row?.getBoundingClientRect().x).toBe(list?.getBoundingClientRect().x);
  // The others make room one drawing later; only then the row has a new place.
  await expect.poll(() => list?.lastElementChild?.getAttribute("style")).toContain("translate: 0px -");
  point("pointerup", document, 400);
  // From index 0 to index 2: abc becomes bca.
  await expect.poll(readOrder).toBe("bca");
});
