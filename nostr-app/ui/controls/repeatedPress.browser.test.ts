import { afterEach, expect, test, vi } from "vitest";
import { hasJustComeToFront } from "./repeatedPress.ts";

afterEach(() => void vi.restoreAllMocks());

function happen(name: string, at: number, target: EventTarget = window): void {
  const event = new PointerEvent(name);
  Object.defineProperty(event, "timeStamp", { value: at });
  vi.spyOn(performance, "now").mockReturnValue(at);
  target.dispatchEvent(event);
}

test.each([
  ["pauses", 3200],
  ["has pressed a button for a second", 2500],
])(
  "presses that go on in one place since before the page aren't meant for it, until somebody %s",
  async (_, endMs) => {
    // A page that has just begun
    const address = `./repeatedPress.ts?${endMs}`;
    const page: typeof import("./repeatedPress.ts") = await import(/* @vite-ignore */ address);
    const beganAt = performance.now();
    const button = document.body.appendChild(document.createElement("button"));
    const press = (afterMs: number, target: EventTarget = button) => {
      happen("pointerdown", beganAt + afterMs, target);
      return page.hasJustComeToFront();
    };
    // Nobody knows where a finger was before.
    expect(press(700, window)).toBe(false);
    expect(press(1400)).toBe(true);
    expect(press(2100)).toBe(true);
    expect(press(endMs)).toBe(false);
    expect(press(endMs + 100)).toBe(false);
  },
);

test.each([
  ["counts when the pointer had been here for a while", [10_000], false],
  ["doesn't when another window has just gone from above this one", [10_000, 10_900], true],
  ["doesn't when nobody knows what lay there", [], true],
])("a press that itself brings the window to the front %s", (_, enteredAt, isDropped) => {
  happen("blur", 9000);
  for (const at of enteredAt) happen("pointerenter", at, document.documentElement);
  happen("focus", 11_010);
  // The browser tells of it only after the focus.
  happen("pointerdown", 11_000);
  vi.spyOn(performance, "now").mockReturnValue(11_020);
  expect(hasJustComeToFront()).toBe(isDropped);
  vi.spyOn(performance, "now").mockReturnValue(11_600);
  expect(hasJustComeToFront()).toBe(false);
});
