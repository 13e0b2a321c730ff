import { expect, it } from "vitest";
import { createPicture } from "../kit/testPage.tsx";
import { resumePictures } from "./resumePictures.ts";

it("pictures that Safari has broken off as the page was left come after Back", async () => {
  resumePictures();
  const [cutOff, whole] = [new Image(), new Image()];
  const loads: HTMLImageElement[] = [];
  for (const image of [cutOff, whole]) {
    await new Promise((resolve) => {
      image.onload = resolve;
      image.src = createPicture(8);
    });
    image.onload = () => loads.push(image);
    document.body.append(image);
  }
  Object.defineProperty(cutOff, "naturalWidth", { value: 0 });
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await expect.poll(() => loads).toEqual([cutOff]);
});
