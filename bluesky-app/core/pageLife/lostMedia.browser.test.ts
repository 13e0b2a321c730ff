import { expect, test } from "vitest";
import { watchForLostMedia } from "./lostMedia.ts";

test("pictures that Safari has broken off as the page was left come after Back, and only those", async () => {
  const address = new URL("../../public/img/icon-192.png", import.meta.url).href;
  const loads: HTMLImageElement[] = [];
  const [brokenOff, whole] = [new Image(), new Image()];
  for (const image of [brokenOff, whole]) {
    const loaded = new Promise((done) => image.addEventListener("load", done, { once: true }));
    image.src = address;
    await loaded;
    image.onload = () => loads.push(image);
    document.body.append(image);
  }
  watchForLostMedia();
  Object.defineProperty(brokenOff, "naturalWidth", { value: 0 });
  window.dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await expect.poll(() => loads).toEqual([brokenOff]);
  brokenOff.remove();
  whole.remove();
});
