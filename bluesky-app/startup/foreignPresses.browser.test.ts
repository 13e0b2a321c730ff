import { expect, onTestFinished, test, vi } from "vitest";
import { ignoreForeignPresses } from "./foreignPresses.ts";

/** A page that has just begun, with a button that acts. */
function openPage({ isDrawn = true } = {}) {
  document.body.innerHTML = "<input><button class='rounded-button'>Follow</button>";
  const [button, field] = [document.querySelector("button"), document.querySelector("input")];
  if (!button || !field) throw new Error("The page is incomplete");
  let now = 10_000;
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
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
  const listening = new AbortController();
  onTestFinished(() => {
    listening.abort();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
  ignoreForeignPresses(listening.signal);
  if (isDrawn) draw();
  const onPress = vi.fn();
  button.addEventListener("click", onPress);
  return {
    button,
    draw,
    field,
    wait(ms: number) {
      now += ms;
    },
    showWindow(isInFront: boolean) {
      window.dispatchEvent(new FocusEvent(isInFront ? "focus" : "blur"));
    },
    /** The mouse comes upon the page, and moves on from there. */
    arrive(distance = 0) {
      document.documentElement.dispatchEvent(new PointerEvent("pointerenter", { clientX: 50 }));
      window.dispatchEvent(new PointerEvent("pointermove", { clientX: 50 + distance }));
    },
    /** How often the button has been pressed after that. */
    press(target: Element = button, pointerType = "mouse") {
      target.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, pointerType }));
      target.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1 }));
      return onPress.mock.calls.length;
    },
    /** Whether the page hears of the key. */
    pressKey: (key: string, init?: KeyboardEventInit) =>
      field.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init })),
  };
}

test.each([
  ["rests where another site's window has closed", 5, 0],
  ["has moved on the page", 40, 1],
])("a mouse that %s presses at once: %i px, %i times", (_what, distance, times) => {
  const { arrive, press, showWindow, wait } = openPage();
  wait(600);
  showWindow(false);
  wait(5000);
  arrive(distance);
  wait(100);
  // Some browsers tell of the focus only after the press.
  expect(press()).toBe(times);
  showWindow(true);
  wait(300);
  expect(press()).toBe(2 * times);
  wait(600);
  expect(press()).toBe(2 * times + 1);
});

test("a mouse that has paused in a window behind presses, though the press itself brings it to the front", () => {
  const { arrive, press, showWindow, wait } = openPage();
  showWindow(false);
  wait(5000);
  arrive();
  wait(600);
  showWindow(true);
  expect(press()).toBe(1);
});

test("a mouse that has been on the page all along presses at once when its window comes back", () => {
  const { arrive, press, showWindow, wait } = openPage();
  arrive(40);
  showWindow(false);
  wait(5000);
  showWindow(true);
  expect(press()).toBe(1);
});

test("presses that have gone on since before the page do nothing there until somebody pauses", () => {
  const { draw, field, press, wait } = openPage({ isDrawn: false });
  // The browser has kept the first ones.
  wait(1000);
  expect(press(field)).toBe(0);
  draw();
  for (const target of [field, undefined, undefined, undefined]) {
    wait(300);
    expect(press(target)).toBe(0);
  }
  wait(600);
  expect(press()).toBe(1);
  expect(press()).toBe(2);
});

test("fingers never wait, nor does what only leads on", () => {
  const { button, press } = openPage();
  expect(press(button, "touch")).toBe(1);
  button.className = "rounded-button sidebar-action";
  expect(press()).toBe(2);
});

test("Ctrl and Enter, pressed again or held when another site's window has closed, send nothing; who types is heard", () => {
  const { pressKey, showWindow, wait } = openPage();
  showWindow(false);
  wait(5000);
  showWindow(true);
  wait(200);
  expect(pressKey("Control", { ctrlKey: true })).toBe(true);
  expect(pressKey("Enter", { ctrlKey: true })).toBe(false);
  wait(600);
  expect(pressKey("Enter", { ctrlKey: true, repeat: true })).toBe(false);
  // A new line, or a search
  expect(pressKey("Enter")).toBe(true);
  expect(pressKey("v", { ctrlKey: true })).toBe(true);
  expect(pressKey("Enter", { ctrlKey: true })).toBe(true);
});

test("who comes back by a press on the page sends by Ctrl and Enter at once", () => {
  const { arrive, field, press, pressKey, showWindow, wait } = openPage();
  showWindow(false);
  wait(5000);
  arrive(40);
  showWindow(true);
  press(field);
  wait(300);
  expect(pressKey("Enter", { ctrlKey: true })).toBe(true);
});
