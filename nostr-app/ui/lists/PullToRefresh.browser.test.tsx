/*
 * Drives PullToRefresh with synthetic touch events in a scrollable column, and checks when a pull
 * holds the page, when it refreshes and which phases follow. The helper draw mounts the list and
 * hands back drag, which plays a whole gesture from touch to release, and a reader for the phase.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { PullToRefresh } from "./PullToRefresh.tsx";

beforeEach(() => {
  // Just these two are faked, so the phases can be stepped through by the millisecond while
  // animation frames stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // On a device not taken for mobile the component draws its children alone, and there is no pull
  // area to find.
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Android");
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function draw(onRefresh: () => unknown) {
  await render(
    <div className="column" style={{ height: 300, overflow: "auto" }}>
      <PullToRefresh onRefresh={onRefresh}>
        <div className="list" style={{ height: 1000 }} />
      </PullToRefresh>
    </div>,
  );
  const find = (selector: string) => {
    const element = document.querySelector<HTMLElement>(selector);
    if (!element) throw new Error(`No ${selector}`);
    return element;
  };
  const list = find(".list");
  /** Draws a line with a finger; the result tells whether the page was kept from scrolling. */
  function drag(...way: [x: number, y: number][]): boolean {
    let isHeld = false;
    // Each way is relative to the first touch, which is put in front as 0, 0.
    for (const [step, [x, y]] of [[0, 0] as const, ...way].entries()) {
      const touch = new Touch({ identifier: 1, target: list, clientX: 50 + x, clientY: 50 + y });
      const type = step === 0 ? "touchstart" : "touchmove";
      const event = new TouchEvent(type, { touches: [touch], bubbles: true, cancelable: true });
      // dispatchEvent returns false when a handler prevented the default. It stands left of the
      // "or" because otherwise, once a move was held, the later events would never be sent.
      isHeld = !list.dispatchEvent(event) || isHeld;
    }
    list.dispatchEvent(new TouchEvent("touchend", { bubbles: true }));
    return isHeld;
  }
  const getPhase = () => find(".pull-area").dataset.phase;
  return { drag, getPhase, column: find(".column") };
}

// Each case has a name, the finger's way, the column's scroll position, whether the page is held,
// and the number of refreshes. The first two show that the trigger lies between 130 and 150 pixels
// of finger travel.
test.each([
  [
    "far enough",
    [
      [0, 20],
      [0, 150],
    ],
    0,
    true,
    1,
  ],
  [
    "not far enough",
    [
      [0, 20],
      [0, 130],
    ],
    0,
    true,
    0,
  ],
  [
    "sideways",
    [
      [20, 10],
      [20, 200],
    ],
    0,
    false,
    0,
  ],
  [
    "upwards first",
    [
      [0, -10],
      [0, 200],
    ],
    0,
    false,
    0,
  ],
  [
    "in the middle of the list",
    [
      [0, 20],
      [0, 200],
    ],
    1,
    false,
    0,
  ],
] as const)("pulled %s", async (_, way, scrollTop, isHeld, refreshCount) => {
  const onRefresh = vi.fn();
  const { drag, column } = await draw(onRefresh);
  column.scrollTop = scrollTop;
  expect(drag(...way.map(([x, y]): [number, number] => [x, y]))).toBe(isHeld);
  expect(onRefresh).toHaveBeenCalledTimes(refreshCount);
});

test("in an enlarged page a finger moves about, and pulls nothing", async () => {
  // A scale of 2 stands for a page enlarged with two fingers.
  vi.stubGlobal("visualViewport", { scale: 2 });
  const onRefresh = vi.fn();
  const { drag } = await draw(onRefresh);
  expect(drag([0, 20], [0, 200])).toBe(false);
  expect(onRefresh).not.toHaveBeenCalled();
});

test("a refresh is on view long enough, also a failed one, and can't be started twice", async () => {
  const onRefresh = vi.fn().mockRejectedValue(new Error("Offline"));
  const log = vi.spyOn(console, "error").mockReturnValue();
  const { drag, getPhase } = await draw(onRefresh);
  drag([0, 20], [0, 200]);
  // The first refresh is still on view, so this touch is ignored at its start.
  drag([0, 20], [0, 200]);
  // The refresh fails at once but stays until 280 ms: at 279 it is still there, one later it snaps
  // back, and 240 ms after that all is at rest.
  await vi.advanceTimersByTimeAsync(279);
  await vi.waitFor(() => expect(getPhase()).toBe("refreshing"));
  await vi.advanceTimersByTimeAsync(1);
  await vi.waitFor(() => expect(getPhase()).toBe("snapping"));
  await vi.advanceTimersByTimeAsync(240);
  await vi.waitFor(() => expect(getPhase()).toBe("idle"));
  expect(onRefresh).toHaveBeenCalledOnce();
  // The rejection is caught and logged once, and doesn't stop the way back to rest.
  expect(log).toHaveBeenCalledOnce();
});
