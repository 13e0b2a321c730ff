/*
 * Scrolls a tall page to its top in a real browser and adds a post above just as the top is
 * reached. The reader must end at offset 0, not one post further down.
 */
import { expect, onTestFinished, test } from "vitest";
import { raf } from "../../core/utils.ts";
import { scrollToTop } from "./scrolling.ts";

test("who goes to the top sees what joins the page just as they arrive", async () => {
  const root = document.createElement("div");
  root.className = "page-visible";
  root.innerHTML = `<main>${'<div style="height: 150px">Post</div>'.repeat(60)}</main>`;
  document.body.append(root);
  onTestFinished(() => root.remove());
  window.scrollTo(0, 3000);
  for (let frame = 0; frame < 3; frame++) await raf();
  scrollToTop();
  while (window.scrollY >= 8) await raf();
  // The browser arrives while the page is at work and still believes to be on the way.
  const begin = performance.now();
  // Blocks the main thread for 150 ms, so that no frame or scroll event is handled before the post
  // is inserted.
  while (performance.now() - begin < 150);
  root.querySelector("main")?.insertAdjacentHTML("afterbegin", '<div style="height: 150px">New</div>');
  for (let frame = 0; frame < 10; frame++) await raf();
  await expect.poll(() => window.scrollY).toBe(0);
});
