/*
 * Scrolls a real column of forty posts, 150 px each in a view of 300 px, and adds posts above to
 * see whether the reader stays at the top or at their post.
 */
import { expect, it, onTestFinished } from "vitest";
import { scrollToTop } from "./scrollToTop.ts";

const awaitFrame = () => new Promise(requestAnimationFrame);
const drawPosts = (count: number) => '<div style="height: 150px">Post</div>'.repeat(count);

async function drawColumn(): Promise<HTMLElement> {
  const column = document.createElement("div");
  column.style.cssText = "height: 300px; overflow: auto";
  column.innerHTML = drawPosts(40);
  document.body.append(column);
  onTestFinished(() => column.remove());
  column.scrollTo(0, 3000);
  for (let frame = 0; frame < 3; frame++) await awaitFrame();
  return column;
}

it("whoever goes to the top sees what joins the list just as they arrive", async () => {
  const column = await drawColumn();
  scrollToTop(column);
  while (column.scrollTop >= 8) await awaitFrame();
  // The browser arrives while the page is at work and still believes to be on the way.
  const begin = performance.now();
  while (performance.now() - begin < 150);
  column.insertAdjacentHTML("afterbegin", drawPosts(1));
  // Ten frames let a late shift happen first; a poll alone could pass on a zero that doesn't last.
  for (let frame = 0; frame < 10; frame++) await awaitFrame();
  await expect.poll(() => column.scrollTop).toBe(0);
});

it("whoever reads on from there stays at their post when more come", async () => {
  const column = await drawColumn();
  // Listened for before the scroll starts, so that its end can't be missed.
  const arrival = new Promise((resolve) => column.addEventListener("scrollend", resolve, { once: true }));
  scrollToTop(column);
  await arrival;
  column.firstElementChild?.dispatchEvent(new WheelEvent("wheel", { deltaY: 600, bubbles: true }));
  column.scrollTo(0, 600);
  for (let frame = 0; frame < 3; frame++) await awaitFrame();
  column.insertAdjacentHTML("afterbegin", drawPosts(2));
  // Two posts of 150 px went in above a reader at 600, so the same post now stands at 900.
  await expect.poll(() => column.scrollTop).toBe(900);
});
