import { expect, onTestFinished, test, vi } from "vitest";

let pageCount = 0;

/** A page that has just begun. */
async function openPage(isInFront = true) {
  let now = 10_000;
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(isInFront);
  vi.spyOn(performance, "now").mockImplementation(() => now);
  vi.spyOn(Event.prototype, "timeStamp", "get").mockImplementation(() => now);
  let draw = () => {};
  vi.stubGlobal(
    "PerformanceObserver",
    class {
      constructor(callback: () => void) {
        draw = callback;
      }
      observe() {}
    },
  );
  onTestFinished(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
  const address = `./foreignPresses.ts?${++pageCount}`;
  const { mayBeForeign }: typeof import("./foreignPresses.ts") = await import(/* @vite-ignore */ address);
  return {
    draw,
    mayBeForeign,
    wait(ms: number) {
      now += ms;
    },
    showWindow(isInFront: boolean) {
      hasFocus.mockReturnValue(isInFront);
      window.dispatchEvent(new FocusEvent(isInFront ? "focus" : "blur"));
    },
    /** The mouse comes upon the page, and moves on from there. */
    arrive(distance = 0) {
      document.documentElement.dispatchEvent(new PointerEvent("pointerenter", { clientX: 50 }));
      window.dispatchEvent(new PointerEvent("pointermove", { clientX: 50 + distance }));
    },
    press(pointerType = "mouse", button = 0) {
      window.dispatchEvent(new PointerEvent("pointerdown", { pointerType, button }));
      return mayBeForeign();
    },
    pressKey(key: string, init?: KeyboardEventInit) {
      window.dispatchEvent(new KeyboardEvent("keydown", { key, ...init }));
      return mayBeForeign();
    },
  };
}

test.each([
  ["rests where another site's window has closed", 5, true],
  ["has moved on the page", 40, false],
])("the press of a mouse that %s: %i px, may be foreign: %s", async (_what, distance, isForeign) => {
  const { arrive, draw, press, showWindow, wait } = await openPage(false);
  draw();
  wait(5000);
  arrive(distance);
  wait(100);
  // Some browsers tell of the focus only after the press.
  expect(press()).toBe(isForeign);
  showWindow(true);
  wait(300);
  expect(press()).toBe(isForeign);
  expect(press("touch")).toBe(false);
  wait(600);
  expect(press()).toBe(false);
});

test("a mouse that has paused in a window behind is heard, though the press itself brings it to the front", async () => {
  const { arrive, draw, press, showWindow, wait } = await openPage(false);
  draw();
  wait(5000);
  arrive();
  wait(600);
  showWindow(true);
  expect(press()).toBe(false);
});

test("presses that have gone on since before the page are foreign until somebody pauses", async () => {
  const { draw, press, wait } = await openPage();
  // The browser has kept the first ones.
  wait(1000);
  expect(press()).toBe(true);
  draw();
  for (let i = 0; i < 5; i++) {
    wait(300);
    expect(press()).toBe(true);
  }
  wait(600);
  expect(press()).toBe(false);
  expect(press()).toBe(false);
});

test("Enter, pressed again or held when another site's window has closed, is foreign until somebody types", async () => {
  const { pressKey, showWindow, wait } = await openPage();
  showWindow(false);
  wait(5000);
  showWindow(true);
  wait(200);
  expect(pressKey("Enter", { ctrlKey: true })).toBe(true);
  wait(600);
  expect(pressKey("Enter", { ctrlKey: true, repeat: true })).toBe(true);
  expect(pressKey("v", { ctrlKey: true })).toBe(false);
  expect(pressKey("Enter", { ctrlKey: true })).toBe(false);
});

test("who comes back by a press on the page is heard by Enter at once", async () => {
  const { arrive, press, pressKey, showWindow, wait } = await openPage();
  showWindow(false);
  wait(5000);
  arrive(40);
  showWindow(true);
  press();
  wait(300);
  expect(pressKey("Enter", { ctrlKey: true })).toBe(false);
});

test("a foreign press ends with its own click, not with the one before", async () => {
  const { mayBeForeign, press } = await openPage();
  const click = () => window.dispatchEvent(new PointerEvent("click"));
  const passTime = () => new Promise((resolve) => setTimeout(resolve));
  press();
  click();
  press();
  await passTime();
  expect(mayBeForeign()).toBe(true);
  click();
  await passTime();
  expect(mayBeForeign()).toBe(false);
});

test("the right button, which no click follows, leaves nothing foreign behind, but is no pause", async () => {
  const { press, wait } = await openPage();
  expect(press()).toBe(true);
  wait(300);
  expect(press("mouse", 2)).toBe(false);
  wait(300);
  expect(press()).toBe(true);
});
