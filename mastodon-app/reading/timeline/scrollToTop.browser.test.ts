import { expect, it, onTestFinished } from "vitest";
import { scrollToTop } from "./scrollToTop.ts";

const awaitFrame = () => new Promise(requestAnimationFrame);

it("whoever goes to the top sees what joins the list just as they arrive", async () => {
  const column = document.createElement("div");
  column.style.cssText = "height: 300px; overflow: auto";
  column.innerHTML = '<div style="height: 150px">Post</div>'.repeat(40);
  document.body.append(column);
  onTestFinished(() => column.remove());
  column.scrollTo(0, 3000);
  for (let frame = 0; frame < 3; frame++) await awaitFrame();
  scrollToTop(column);
  while (column.scrollTop >= 8) await awaitFrame();
  // The browser arrives while the page is at work and still believes to be on the way.
  const begin = performance.now();
  while (performance.now() - begin < 150);
  column.insertAdjacentHTML("afterbegin", '<div style="height: 150px">New</div>');
  for (let frame = 0; frame < 10; frame++) await awaitFrame();
  await expect.poll(() => column.scrollTop).toBe(0);
});
