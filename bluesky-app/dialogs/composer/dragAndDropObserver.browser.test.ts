import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DragAndDropObserver } from "./dragAndDropObserver.ts";

const root = document.createElement("div");
const child = document.createElement("p");
root.append(child);
const calls = { onDragStart: vi.fn(), onDragEnd: vi.fn(), onDrop: vi.fn() };
let observer: DragAndDropObserver;

beforeEach(() => {
  document.body.append(root);
  observer = new DragAndDropObserver(root, calls);
});
afterEach(() => {
  observer.disconnect();
  vi.clearAllMocks();
});

function drag(
  type: string,
  target: Element,
  { files = true, to = null }: { files?: boolean; to?: Element | null } = {},
) {
  const dataTransfer = new DataTransfer();
  if (files) dataTransfer.items.add(new File(["x"], "cat.png", { type: "image/png" }));
  else dataTransfer.setData("text/plain", "words");
  const event = new DragEvent(type, { dataTransfer, relatedTarget: to, bubbles: true, cancelable: true });
  target.dispatchEvent(event);
  return event;
}
const counts = () => [calls.onDragStart.mock.calls.length, calls.onDragEnd.mock.calls.length];

test("one start and one end, however many children the files are dragged across", () => {
  drag("dragenter", root);
  drag("dragenter", child);
  drag("dragleave", root, { to: child });
  drag("dragenter", root);
  drag("dragleave", child, { to: root });
  expect(counts()).toEqual([1, 0]);
  drag("dragleave", root);
  expect(counts()).toEqual([1, 1]);
});

test("dropped files are handed over, and the browser doesn't open them", () => {
  drag("dragenter", root);
  expect(drag("dragover", child).defaultPrevented).toBe(true);
  expect(drag("drop", child).defaultPrevented).toBe(true);
  expect(calls.onDrop.mock.calls[0]?.[0]).toEqual([expect.objectContaining({ name: "cat.png" })]);
  expect(counts()).toEqual([1, 1]);
});

test("dragged text is none of its business", () => {
  const events = ["dragenter", "dragover", "drop"].map((type) => drag(type, child, { files: false }));
  expect(events.some((event) => event.defaultPrevented)).toBe(false);
  expect([...counts(), calls.onDrop.mock.calls.length]).toEqual([0, 0, 0]);
});
