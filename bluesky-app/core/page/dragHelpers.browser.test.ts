/*
 * Plays made-up touches on a sheet at the bottom of a phone-sized viewport and checks what the
 * drag code makes of them. The first group looks at the outcome of a swipe: whether it dismisses,
 * and which inline styles it leaves. The second looks at which touches become a drag at all,
 * through spies for start, move and end. Time is faked, so the speed of a swipe follows from the
 * number of its steps and not from how fast the test runs.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { type DragToDismissOptions, enableDragToDismiss, trackDrag } from "./dragHelpers.ts";

let sheet: HTMLElement;
let list: HTMLElement;

beforeEach(async () => {
  // Swiping is installed on narrow viewports only, and one test leaves the viewport wide, so the
  // size is set anew before each test.
  await page.viewport(390, 844);
  sheet = document.createElement("div");
  sheet.style.cssText = "position: fixed; inset: auto 0 0; height: 400px";
  sheet.innerHTML = `<div id="handle">handle</div><div id="list" style="height: 100px; overflow: auto"><p style="height: 900px"></p></div>`;
  document.body.append(sheet);
  list = sheet.querySelector("#list") as HTMLElement;
  // The velocity is taken from `performance.now()`, which has to advance together with the faked
  // timers.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  sheet.remove();
});

function touch(type: string, target: Element, x: number, y: number, fingers = 1): TouchEvent {
  const createTouch = (_: unknown, identifier: number) =>
    new Touch({ identifier, target, clientX: x, clientY: y });
  // `touches` lists the fingers still on the screen, so it is empty once the finger is lifted.
  const touches = Array.from({ length: type === "touchend" ? 0 : fingers }, createTouch);
  const event = new TouchEvent(type, { touches, bubbles: true, cancelable: true });
  target.dispatchEvent(event);
  return event;
}

/** A drag in steps of 16 ms; `holdMs` is how long the finger rests before the last 16 ms. */
async function drag(
  target: Element,
  [x, y]: [number, number],
  { steps = 20, holdMs = 0 } = {},
): Promise<void> {
  touch("touchstart", target, 100, 100);
  for (let step = 1; step <= steps; step++) {
    vi.advanceTimersByTime(step === steps ? 16 + holdMs : 16);
    touch("touchmove", target, 100 + (x * step) / steps, 100 + (y * step) / steps);
  }
  touch("touchend", target, 0, 0);
  // Two turns let a swipe with a plain answer finish: one for the awaited `confirmDismiss()`, one
  // for the awaited `isConfirmed()`. Without them the styles would be read before the sheet has
  // been sent off.
  await Promise.resolve();
  await Promise.resolve();
}

describe("enableDragToDismiss", () => {
  // The threshold is 75 px and the flick velocity 0.5 px/ms. 80 px in 40 steps is only 2 px per 16
  // ms, or 0.125 px/ms, and passes by distance; 30 px in 3 steps is 10 px per 16 ms, or 0.625
  // px/ms, and passes by speed. 60 px in 40 steps has neither.
  test.each<[string, [number, number], number, Partial<DragToDismissOptions>, boolean]>([
    ["60 px, slowly", [0, 60], 40, {}, false],
    ["80 px, slowly", [0, 80], 40, {}, true],
    ["30 px, quickly", [0, 30], 3, {}, true],
    ["80 px upwards", [0, -80], 40, {}, false],
    ["80 px, refused", [0, 80], 40, { confirmDismiss: () => false }, false],
    [
      "80 px, the question fails",
      [0, 80],
      40,
      { confirmDismiss: () => Promise.reject(new Error("x")) },
      false,
    ],
    ["a toast, 30 px upwards", [0, -30], 40, { direction: "up", dismissThresholdPx: 25 }, true],
    ["the side bar, 100 px to the left", [-100, 0], 40, { direction: "left" }, true],
  ])("%s", async (_name, way, steps, options, isDismissed) => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const onDismiss = vi.fn();
    const onDragEnd = vi.fn();
    enableDragToDismiss(sheet, { onDismiss, onDragEnd, ...options });
    await drag(sheet, way, { steps });
    await vi.advanceTimersByTimeAsync(0);
    expect(onDismiss).toHaveBeenCalledTimes(isDismissed ? 1 : 0);
    expect(onDragEnd.mock.calls).toEqual([[{ dismissed: isDismissed }]]);
    // A refused swipe clears the transform at once; the slide back is left to the transition. A
    // dismissed one ends at minus 100% for up and left.
    if (!isDismissed) expect(sheet.style.transform).toBe("");
    else expect(sheet.style.transform).toMatch(/^translate[XY]\(-?100%\)$/);
    vi.restoreAllMocks();
  });

  test("the sheet follows the finger with resistance, and the side bar stretches the other way", () => {
    const installation = enableDragToDismiss(sheet, {
      onDismiss: vi.fn(),
      direction: "left",
      allowOppositeStretch: true,
    });
    touch("touchstart", sheet, 100, 100);
    touch("touchmove", sheet, 50, 100);
    // 50 px times the resistance of 0.6 is 30 px.
    expect(sheet.style.transform).toBe("translateX(-30px)");
    touch("touchmove", sheet, 200, 100);
    // The sheet is as wide as the viewport, so 100 px the wrong way give 390 + 100 * 0.3 = 420 px.
    expect([sheet.style.transform, sheet.style.width]).toEqual(["", "420px"]);
    installation?.cleanup();
    expect([sheet.style.transform, sheet.style.width, sheet.style.caretColor]).toEqual(["", "", ""]);
    touch("touchmove", sheet, 50, 100);
    expect(sheet.style.transform).toBe("");
  });

  test("an answer that comes after the sheet has gone dismisses nothing", async () => {
    let answer = (_isConfirmed: boolean) => {};
    const onDismiss = vi.fn();
    const confirmDismiss = () =>
      new Promise<boolean>((resolve) => {
        answer = resolve;
      });
    const installation = enableDragToDismiss(sheet, { onDismiss, confirmDismiss });
    await drag(sheet, [0, 200]);
    // While the question is open the sheet stays where the finger left it: 200 * 0.6 = 120 px.
    expect(sheet.style.transform).toBe("translateY(120px)");
    installation?.cleanup();
    answer(true);
    await vi.advanceTimersByTimeAsync(0);
    expect(onDismiss).not.toHaveBeenCalled();
  });

  test("wide viewports have no swipe, and no trace of one on a phone since turned", async () => {
    enableDragToDismiss(sheet, { onDismiss: vi.fn() });
    await drag(sheet, [0, 200]);
    expect(sheet.style.transform).toBe("translateY(100%)");
    vi.useRealTimers();
    await page.viewport(800, 800);
    // Null is returned, but only after the earlier installation has been cleaned up, which brings
    // the sheet back from 100%.
    expect(enableDragToDismiss(sheet, { onDismiss: vi.fn() })).toBeNull();
    expect(sheet.style.transform).toBe("");
  });
});

describe("trackDrag", () => {
  const watch = (options: Parameters<typeof trackDrag>[1] = {}) => {
    const calls = { onStart: vi.fn(), onMove: vi.fn(), onEnd: vi.fn() };
    trackDrag(sheet, { ...calls, ...options });
    return calls;
  };

  test("a touch across the axis belongs to somebody else", async () => {
    const { onStart, onEnd } = watch();
    touch("touchstart", sheet, 100, 100);
    // 9 px across pass the 8 px at which a direction is chosen, and outweigh the 5 px along the
    // axis.
    expect(touch("touchmove", sheet, 109, 105).defaultPrevented).toBe(false);
    // The decision stands for the rest of this touch, however far it then goes downwards.
    touch("touchmove", sheet, 109, 300);
    touch("touchend", sheet, 0, 0);
    expect([onStart.mock.calls.length, onEnd.mock.calls.length]).toEqual([0, 0]);
  });

  test("a sheet that is itself scrolled comes back into view before it goes", async () => {
    sheet.style.overflow = "auto";
    list.style.height = "900px";
    sheet.scrollTop = 50;
    const { onStart } = watch();
    await drag(list, [0, 50]);
    expect(onStart).not.toHaveBeenCalled();
  });

  test.each(["a list", "a text beside the list"])(
    "%s that is scrolled keeps its touches, save on the handle",
    async (what) => {
      const handle = sheet.querySelector("#handle") as HTMLElement;
      // One pixel is enough to count as scrolled. The elements around the finger are examined
      // whether or not a `scrollContainer` is given, so both cases end alike.
      list.scrollTop = 1;
      const { onStart } = watch({ scrollContainer: what === "a list" ? list : null, dragHandle: handle });
      await drag(list, [0, 50]);
      expect(onStart).not.toHaveBeenCalled();
      await drag(handle, [0, 50]);
      expect(onStart).toHaveBeenCalledTimes(1);
    },
  );

  test("a pull that turns round to where the sheet can't use it ends", () => {
    const onMove = (deltaPx: number) => deltaPx > 0;
    const { onEnd } = watch({ scrollContainer: list, onMove });
    touch("touchstart", list, 100, 100);
    expect(touch("touchmove", list, 100, 120).defaultPrevented).toBe(true);
    // The drag is already locked, so the move goes straight to `onMove`. It refuses -40 px, and
    // because there is a `scrollContainer`, the drag is given up and the browser keeps the event.
    expect(touch("touchmove", list, 100, 60).defaultPrevented).toBe(false);
    expect(onEnd).toHaveBeenCalledWith({ deltaPx: 0, velocity: 0, cancelled: true });
  });

  test("a pull up scrolls what has more below, and stretches the sheet only when nothing has", async () => {
    const text = list.querySelector("p") as HTMLElement;
    const { onStart } = watch();
    await drag(text, [0, -50]);
    sheet.style.overflow = "auto";
    // The list has nothing left to scroll now, but the sheet gets 900 px of content in its 400 px,
    // so the pull still belongs to scrolling.
    text.style.height = "0";
    sheet.append(Object.assign(document.createElement("p"), { style: "height: 900px" }));
    await drag(text, [0, -50]);
    expect(onStart).not.toHaveBeenCalled();
    sheet.lastElementChild?.remove();
    await drag(text, [0, -50]);
    expect(onStart).toHaveBeenCalledTimes(1);
  });

  test("a second finger ends the drag of the first", () => {
    const { onEnd } = watch();
    touch("touchstart", sheet, 100, 100);
    touch("touchmove", sheet, 100, 150);
    touch("touchstart", sheet, 100, 150);
    expect(onEnd.mock.calls).toEqual([[{ deltaPx: 0, velocity: 0, cancelled: true }]]);
  });

  test("two fingers that are spread enlarge the page", () => {
    const { onStart } = watch();
    touch("touchstart", sheet, 100, 100);
    touch("touchstart", sheet, 100, 100, 2);
    expect(touch("touchmove", sheet, 100, 200, 2).defaultPrevented).toBe(false);
    // One finger alone doesn't revive the drag; that takes another `touchstart`.
    touch("touchmove", sheet, 100, 300);
    expect(onStart).not.toHaveBeenCalled();
  });
});
