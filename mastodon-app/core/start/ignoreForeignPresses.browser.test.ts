import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { ignoreForeignPresses } from "./ignoreForeignPresses.ts";

let now = 0;

async function openPage() {
  now = 0;
  vi.spyOn(Event.prototype, "timeStamp", "get").mockImplementation(() => now);
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const listening = new AbortController();
  onTestFinished(() => {
    listening.abort();
    vi.restoreAllMocks();
  });
  ignoreForeignPresses(listening.signal);
  document.body.innerHTML = "<input><br><br><button class='btn'>Accept</button>";
  const [field, button] = [document.querySelector("input"), document.querySelector("button")];
  if (!field || !button) throw new Error("The page is incomplete");
  const onPress = vi.fn();
  button.addEventListener("click", onPress);
  await userEvent.hover(field);
  return {
    button,
    onPress,
    /** The pointer, which rests on the button, comes upon the page anew. */
    arrive(at: number) {
      const { x, y, width, height } = button.getBoundingClientRect();
      const arrival = new MouseEvent("mouseenter", { clientX: x + width / 2, clientY: y + height / 2 });
      document.documentElement.dispatchEvent(Object.defineProperty(arrival, "timeStamp", { value: at }));
    },
    showWindow(isInFront: boolean, at: number, isInFrame = false) {
      now = at;
      hasFocus.mockReturnValue(isInFront || isInFrame);
      window.dispatchEvent(new FocusEvent(isInFront ? "focus" : "blur"));
    },
    /** How often the button has been pressed after that. */
    async press(at: number, how = () => userEvent.click(button)) {
      now = at;
      await how();
      return onPress.mock.calls.length;
    },
  };
}

test("a window that has just come to the front does nothing for a moment, whatever presses", async () => {
  const { button, press, showWindow } = await openPage();
  expect(await press(1000)).toBe(1);
  showWindow(false, 2000);
  showWindow(true, 3000);
  expect(await press(3100)).toBe(1);
  expect(await press(3600)).toBe(2);
  showWindow(false, 4000);
  showWindow(true, 5000);
  const pressKey = () => userEvent.keyboard("{Enter}");
  button.focus();
  expect(await press(5100, pressKey)).toBe(2);
  expect(await press(5600, pressKey)).toBe(3);
});

test("whoever comes back from the browser's own bars can open things at once, but nothing is done that others see", async () => {
  const { button, press, showWindow } = await openPage();
  const pressKey = () => userEvent.keyboard("{Enter}");
  showWindow(false, 1000);
  showWindow(true, 2000);
  for (const className of ["btn", "favourite-button"]) {
    button.className = className;
    expect(await press(2100)).toBe(0);
    button.focus();
    expect(await press(2100, pressKey)).toBe(0);
  }
  button.className = "icon-btn";
  expect(await press(2200)).toBe(1);
  expect(await press(2200, pressKey)).toBe(2);
  button.role = "menuitem";
  expect(await press(2300)).toBe(2);
});

test("a press that brings the window to the front counts, and so does the next", async () => {
  const { press, showWindow } = await openPage();
  showWindow(false, 1000);
  expect(await press(2000)).toBe(1);
  showWindow(true, 2010);
  expect(await press(2100)).toBe(2);
  showWindow(false, 3000);
  // Some browsers tell of the focus first.
  showWindow(true, 4000);
  expect(await press(4020)).toBe(3);
});

test.each([
  ["another window", false],
  ["a frame of this page", true],
])(
  "a press before the focus is there, which %s has, does nothing where a window has gone from above the resting pointer",
  async (_what, isInFrame) => {
    const { arrive, press, showWindow } = await openPage();
    expect(await press(1000)).toBe(1);
    showWindow(false, 2000, isInFrame);
    arrive(2050);
    expect(await press(2100)).toBe(1);
    expect(await press(3100)).toBe(2);
  },
);

test("a window above that has left a part of the page to be seen still lies above it", async () => {
  const { arrive, press, showWindow } = await openPage();
  expect(await press(1000)).toBe(1);
  const show = (at: number) => {
    now = at;
    document.dispatchEvent(new Event("visibilitychange"));
  };
  showWindow(false, 2000);
  show(3000);
  arrive(6000);
  expect(await press(6700)).toBe(1);
  expect(await press(7100)).toBe(2);
  showWindow(false, 8000);
  show(9000);
  showWindow(true, 12_000);
  expect(await press(12_200)).toBe(2);
  expect(await press(12_600)).toBe(3);
});

test("a pointer that jumps to where it presses counts once the window has been in front for a while", async () => {
  const { arrive, press, showWindow } = await openPage();
  expect(await press(1000)).toBe(1);
  showWindow(false, 2000);
  showWindow(true, 3000);
  arrive(6000);
  expect(await press(6010)).toBe(2);
});

test("who comes upon a window behind and moves on can open things at once, but nothing is done that others see", async () => {
  const { arrive, button, press, showWindow } = await openPage();
  const pressFromAfar = async (at: number) => {
    await userEvent.hover(document.querySelector("input") ?? button);
    return press(at);
  };
  expect(await press(1000)).toBe(1);
  showWindow(false, 2000);
  arrive(5000);
  expect(await pressFromAfar(5450)).toBe(1);
  expect(await pressFromAfar(5550)).toBe(2);
  showWindow(false, 6000);
  arrive(7000);
  button.className = "btn updates-button";
  expect(await pressFromAfar(7100)).toBe(3);
  button.className = "btn";
  // In front for long enough already
  showWindow(false, 8000);
  showWindow(true, 9000);
  arrive(9450);
  expect(await pressFromAfar(9550)).toBe(4);
});

/** The page doesn't hear that the mouse has been moved. */
function hideMoves(): void {
  const hide = (move: Event) => move.stopImmediatePropagation();
  window.addEventListener("pointermove", hide, { capture: true });
  onTestFinished(() => window.removeEventListener("pointermove", hide, { capture: true }));
}

test.each([
  ["pauses", 3000],
  ["has pressed the button for a second", 2300],
])(
  "presses that go on in one place since before the page do nothing that others see, until somebody %s",
  async (_what, endMs) => {
    hideMoves();
    const { button, press } = await openPage();
    const beganAt = performance.now();
    const { className } = button;
    // What stands there first
    button.className = "";
    expect(await press(beganAt + 600)).toBe(1);
    button.className = className;
    expect(await press(beganAt + 1200)).toBe(1);
    expect(await press(beganAt + 1900)).toBe(1);
    expect(await press(beganAt + endMs)).toBe(2);
    expect(await press(beganAt + endMs + 100)).toBe(3);
  },
);

test.each([
  ["has rested since before the page", "nothing", 0],
  ["has moved there", "all", 1],
])("a quick first press by a mouse that %s does %s", async (_what, _result, times) => {
  if (times === 0) hideMoves();
  const beganAt = performance.now();
  const { press } = await openPage();
  expect(await press(beganAt + 900)).toBe(times);
  expect(await press(beganAt + 2500)).toBe(times + 1);
});

test("keys that send do nothing while they may be meant for another window, nor does a key that was held there", async () => {
  const { button, showWindow } = await openPage();
  const onKey = vi.fn();
  button.addEventListener("keydown", onKey);
  const pressKey = (at: number, init: KeyboardEventInit) => {
    now = at;
    button.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, ...init }));
    return onKey.mock.calls.length;
  };
  showWindow(false, 1000);
  showWindow(true, 2000);
  expect(pressKey(2900, { ctrlKey: true, repeat: true })).toBe(0);
  expect(pressKey(3000, { ctrlKey: true })).toBe(1);
  expect(pressKey(3100, { ctrlKey: true, repeat: true })).toBe(2);
  showWindow(false, 4000);
  showWindow(true, 5000);
  // Browsers tell of the focus late.
  expect(pressKey(4990, { ctrlKey: true })).toBe(2);
  expect(pressKey(5100, { ctrlKey: true })).toBe(2);
  // A new line is only text.
  expect(pressKey(5200, {})).toBe(3);
});

test("the rest of a word that was begun in another window boosts and likes nothing", async () => {
  const { button, showWindow } = await openPage();
  const onKey = vi.fn();
  document.body.addEventListener("keydown", onKey);
  onTestFinished(() => document.body.removeEventListener("keydown", onKey));
  /** What the page hears of a text that is typed with this pause between its letters. */
  const type = (text: string, place: Element = button) => {
    onKey.mockClear();
    for (const key of text) {
      now += 200;
      place.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
    }
    return onKey.mock.calls.map(([{ key }]) => key).join("");
  };
  showWindow(false, 1000);
  showWindow(true, 2000);
  expect(type("LUEBELL")).toBe("UEE");
  now += 500;
  expect(type("BLUEBELL")).toBe("BLUEBELL");
  showWindow(false, 10_000);
  showWindow(true, 20_000);
  expect(type("bluebell", document.querySelector("input") ?? undefined)).toBe("bluebell");
  showWindow(false, 30_000);
  showWindow(true, 40_000);
  // Who has come back to read on
  expect(type("jjjl")).toBe("jjjl");
});

test("a double click that began in another window presses nothing here", async () => {
  const { button, onPress, showWindow } = await openPage();
  const touch = () => button.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  const press = (detail: number) => {
    touch();
    button.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail }));
    return onPress.mock.calls.length;
  };
  expect(press(2)).toBe(0);
  expect(press(1)).toBe(1);
  expect(press(2)).toBe(2);
  showWindow(false, 1000);
  expect(press(2)).toBe(2);
  // By script
  button.click();
  expect(onPress).toHaveBeenCalledTimes(3);
  showWindow(false, 2000);
  // Of the first press a button that is still disabled makes no click.
  touch();
  expect(press(2)).toBe(4);
  // The first press takes the keyboard from the field.
  document.querySelector("input")?.focus();
  await userEvent.dblClick(button);
  expect(onPress).toHaveBeenCalledTimes(6);
});
