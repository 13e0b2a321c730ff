/*
 * Drives the pinch zoom with synthetic pointer, wheel and mouse events and reads the result from
 * its state and the image's inline style. Each test gets a fresh control on the same 400 by 300
 * image, and time is a variable that the helpers advance, so tap timing doesn't depend on how fast
 * the tests run. Translations are measured from the image's centre, at (200, 150).
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { enablePinchZoom, type PinchZoomControl } from "./zoomHelpers.ts";

/** An image of 400 by 300 that fills its container, whose corner is that of the viewport. */
const frame = document.createElement("div");
frame.style.cssText = "position: fixed; inset: 0 auto auto 0; width: 400px; height: 300px; overflow: hidden";
const image = document.createElement("div");
image.style.cssText = "width: 400px; height: 300px";
frame.append(image);
let zoom: PinchZoomControl;
let nowMs: number;

beforeEach(() => {
  document.body.append(frame);
  zoom = enablePinchZoom(image);
  nowMs = 1000;
});
afterEach(() => {
  zoom.cleanup();
  frame.remove();
});

type Place = [x: number, y: number];

function send(event: Event): Event {
  // `timeStamp` is read-only on the prototype, so an own property has to cover it.
  Object.defineProperty(event, "timeStamp", { value: nowMs });
  image.dispatchEvent(event);
  return event;
}
const pointer = (type: string, pointerId: number, [clientX, clientY]: Place, pointerType = "touch") =>
  send(new PointerEvent(type, { pointerId, clientX, clientY, pointerType, bubbles: true, cancelable: true }));
const wheel = (deltaY: number, [clientX, clientY]: Place, ctrlKey = true) =>
  send(new WheelEvent("wheel", { deltaY, clientX, clientY, ctrlKey, cancelable: true }));

/**
 * Only the release is displaced by `movedPx`; no move event comes in between.
 */
function tap(place: Place, { heldMs = 50, movedPx = 0 } = {}): void {
  pointer("pointerdown", 1, place);
  nowMs += heldMs;
  pointer("pointerup", 1, [place[0] + movedPx, place[1]]);
}

/**
 * Spreads two fingers evenly about the centre and leaves both down, so that a test can go on
 * moving or lifting them.
 */
function pinch(fromPx: number, toPx: number): void {
  pointer("pointerdown", 1, [200 - fromPx / 2, 150]);
  pointer("pointerdown", 2, [200 + fromPx / 2, 150]);
  pointer("pointermove", 1, [200 - toPx / 2, 150]);
  pointer("pointermove", 2, [200 + toPx / 2, 150]);
}

describe("pinch and pan", () => {
  test("zooms with the fingers, between 1 and 4", () => {
    pinch(50, 100);
    expect(zoom.getState().scale).toBeCloseTo(2);
    // The fingers are now 250 + 200 = 450px apart, 9 times the initial 50, which is cut to 4. At
    // 249 they are 1px apart, which is raised to 1.
    pointer("pointermove", 1, [-200, 150]);
    expect(zoom.getState().scale).toBe(4);
    pointer("pointermove", 1, [249, 150]);
    expect(zoom.getState().scale).toBe(1);
  });

  test("the finger that stays pans on from where the image stands, up to its edge", () => {
    pinch(50, 100);
    const { translateX: before } = zoom.getState();
    pointer("pointerup", 2, [250, 150]);
    pointer("pointermove", 1, [160, 150]);
    // The finger stood at 150 after the pinch, so moving to 160 adds 10 without a jump from the
    // lost second finger.
    expect(zoom.getState().translateX).toBeCloseTo(before + 10);
    pointer("pointermove", 1, [900, 150]);
    // At scale 2 the image is 800px wide in a frame of 400, so it can shift (800 - 400) / 2 = 200
    // either way.
    expect(zoom.getState().translateX).toBeCloseTo(200);
    pointer("pointerup", 1, [900, 150]);
    expect(zoom.getState().scale).toBeCloseTo(2);
  });

  test("an image that fits doesn't move, and `reset` brings a zoomed one back", () => {
    pointer("pointerdown", 1, [100, 100]);
    pointer("pointermove", 1, [180, 100]);
    pointer("pointerup", 1, [180, 100]);
    expect(zoom.getState()).toEqual({ scale: 1, translateX: 0, translateY: 0 });
    pinch(50, 150);
    zoom.reset();
    expect(zoom.getState()).toEqual({ scale: 1, translateX: 0, translateY: 0 });
  });
});

test("on a phone that is turned a zoomed image goes on showing the same part", async () => {
  const resize = (width: number, height: number) => {
    for (const { style } of [frame, image])
      Object.assign(style, { width: `${width}px`, height: `${height}px` });
  };
  // Frame and image are shared with the other tests, so their size must be put back even if this
  // one fails.
  onTestFinished(() => resize(400, 300));
  const onResize = vi.fn();
  const sizes = new ResizeObserver(onResize);
  sizes.observe(image);
  onTestFinished(() => sizes.disconnect());
  // A resize observer reports a new target once by itself. Waiting for that makes the second call
  // below the one caused by the resize.
  await vi.waitFor(() => expect(onResize).toHaveBeenCalledTimes(1));
  pinch(50, 200);
  pointer("pointerup", 2, [300, 150]);
  pointer("pointermove", 1, [300, 900]);
  const { scale, translateX, translateY } = zoom.getState();
  // Scale 4 makes the height 1200, and (1200 - 300) / 2 = 450 is the edge. At half the size the
  // same edge lies at 225.
  expect(translateY).toBe(450);
  resize(200, 150);
  await vi.waitFor(() => expect(onResize).toHaveBeenCalledTimes(2));
  expect(zoom.getState()).toEqual({ scale, translateX: translateX / 2, translateY: 225 });
});

describe("taps", () => {
  // `gapMs` runs from the first release to the second press. With the 50 ms that a tap is held, a
  // gap of 300 puts the taps 350 ms apart.
  const second = (gapMs: number, place: Place, press = {}) => {
    tap([300, 150]);
    nowMs += gapMs;
    tap(place, press);
  };

  test("a double tap zooms to what lies under the finger, and another one back", () => {
    second(50, [300, 150]);
    // The finger is 100px right of the centre. Scaling moves that point to 250, so -150 brings it
    // back under the finger.
    expect(zoom.getState()).toEqual({ scale: 2.5, translateX: -150, translateY: 0 });
    expect(image.style.transition).toContain("200ms");
    // Some platforms report the same two taps as a double click.
    send(new MouseEvent("dblclick", { clientX: 300, clientY: 150 }));
    // Had the double click counted as well, it would have zoomed back to 1.
    expect(zoom.getState().scale).toBe(2.5);
    // Keeps the next tap from pairing with the last one.
    nowMs += 1000;
    second(50, [300, 150]);
    expect(zoom.getState()).toEqual({ scale: 1, translateX: 0, translateY: 0 });
  });

  test.each<[string, number, Place, object]>([
    ["350 ms apart", 300, [300, 150], {}],
    ["40 px apart", 50, [340, 150], {}],
    ["the second held for 400 ms", 50, [300, 150], { heldMs: 400 }],
    ["the second moved by 12 px", 50, [300, 150], { movedPx: 12 }],
  ])("two taps, %s, zoom nothing", (_name, gapMs, place, press) => {
    second(gapMs, place, press);
    expect(zoom.getState().scale).toBe(1);
  });
});

test("Ctrl with the wheel zooms at the pointer; the wheel alone scrolls", () => {
  expect(wheel(-100, [200, 150], false).defaultPrevented).toBe(false);
  expect(zoom.getState().scale).toBe(1);
  expect(wheel(-100, [200, 150]).defaultPrevented).toBe(true);
  // A delta of -100 multiplies the scale by e, about 2.718, which is still below the limit of 4.
  expect(zoom.getState().scale).toBeCloseTo(Math.E);
});

test("a double click of the mouse zooms once, however often the image was enabled", () => {
  const first = zoom;
  zoom = enablePinchZoom(image);
  send(new MouseEvent("dblclick", { clientX: 200, clientY: 150 }));
  expect(zoom.getState().scale).toBe(2.5);
  // The earlier control no longer reacts. If both did, one double click would be handled twice.
  expect(first.getState().scale).toBe(1);
  // `afterEach` calls `cleanup` on this control again, so a second call has to be harmless.
  zoom.cleanup();
  expect([image.style.transform, image.style.touchAction]).toEqual(["", ""]);
});
