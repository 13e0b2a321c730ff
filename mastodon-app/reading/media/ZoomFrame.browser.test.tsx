/*
 * Draws a ZoomFrame around a picture 300 pixels wide, taps it twice by touch, then sends the mouse
 * events that a browser may add. The width must still reach 600, twice its start.
 */
import { afterEach, expect, it } from "vitest";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { ZoomFrame } from "./ZoomFrame.tsx";

afterEach(clearPage);

it("two quick taps enlarge a picture to the end, whatever the browser tells of a mouse", async () => {
  draw(
    <ZoomFrame>
      <img alt="Ferns" width="300" height="200" />
    </ZoomFrame>,
  );
  const picture = find("img");
  const getWidth = () => Math.round(picture.getBoundingClientRect().width);
  const [clientX, clientY] = [100, 100];
  // Nothing waits between the two taps, so they fall within the 200 ms that ZoomFrame allows for a
  // double tap.
  for (const identifier of [1, 2]) {
    const touch = new Touch({ identifier, target: picture, clientX, clientY });
    const init = { bubbles: true, cancelable: true, changedTouches: [touch] };
    picture.dispatchEvent(new TouchEvent("touchstart", { ...init, touches: [touch] }));
    picture.dispatchEvent(new TouchEvent("touchend", init));
  }
  // As browsers do for pages that know no taps, while the picture grows.
  await expect.poll(getWidth).toBeGreaterThan(310);
  for (const type of ["mousedown", "mouseup", "dblclick"]) {
    picture.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, clientX, clientY }));
  }
  await expect.poll(getWidth).toBe(600);
});
