/*
 * Checks on a long page that the reader's place is held when content joins above, and let go when
 * it should be. The page has 80 rows of 100 px, so the expected positions are plain sums.
 * `holdPlace` begins its work with the first scroll it hears, which is why the tests scroll before
 * they add anything.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { holdPlace, letGoOfPlace, scrollToTop } from "./heldPlace.ts";
import { scrollLocks } from "./scrollLocks.ts";

let root: HTMLElement;
let ended: AbortController;

beforeEach(() => {
  root = document.createElement("div");
  root.className = "page-visible";
  // As in browsers that hold no place by themselves.
  root.innerHTML = `<style>* { margin: 0; overflow-anchor: none }</style>
    <main>${`<p style="height: 100px"></p>`.repeat(80)}</main>`;
  document.body.append(root);
  scrollLocks.setContainerProvider(() => root);
  ended = new AbortController();
  holdPlace(ended.signal);
});
afterEach(() => {
  // Nobody is on the way to another place any more.
  window.dispatchEvent(new Event("wheel"));
  ended.abort();
  root.remove();
  // The next page would begin where this one was left.
  window.scrollTo(0, 0);
});

/**
 * Waits for the scroll event, by which the place is noted. It must be given another position than
 * the present one: without a movement there is no event, and the wait wouldn't end.
 */
async function scrollTo(top: number): Promise<void> {
  const scrolled = new Promise((resolve) => addEventListener("scroll", resolve, { once: true }));
  window.scrollTo(0, top);
  await scrolled;
}
/** Sizes are watched while a frame is drawn. */
async function drawFrames(): Promise<void> {
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
}
function addAbove(heightPx: number): void {
  const row = document.createElement("p");
  row.style.height = `${heightPx}px`;
  root.querySelector("main")?.prepend(row);
}

test("what joins above the reader moves nothing, unless they stand at the top", async () => {
  await scrollTo(2000);
  addAbove(300);
  await expect.poll(() => window.scrollY).toBe(2300);
  await scrollTo(1000);
  addAbove(50);
  await expect.poll(() => window.scrollY).toBe(1050);
  await scrollTo(0);
  // At the very top there is no place to hold, so new rows come into view.
  addAbove(300);
  await drawFrames();
  expect(window.scrollY).toBe(0);
});

test.each(["post-skeleton", "convo-row-skeleton"])(
  "places that wait for what comes next (%s) don't take the reader along when it comes above them",
  async (name) => {
    const main = root.querySelector("main");
    const waiting = `<div class="${name}" style="height: 100px"></div>`.repeat(20);
    main?.insertAdjacentHTML("beforeend", waiting);
    // The rows end at 8000 px, so here the reader looks at the placeholders below them.
    await scrollTo(8200);
    main?.querySelector(`.${name}`)?.insertAdjacentHTML("beforebegin", `<p style="height: 3000px"></p>`);
    await drawFrames();
    expect(window.scrollY).toBe(8200);
  },
);

test("whoever is led elsewhere arrives there, also when rows join on the way", async () => {
  await scrollTo(6000);
  // Without this, the added 300 px would be made up for by an instant scroll in the midst of the
  // smooth one.
  letGoOfPlace();
  window.scrollTo({ top: 0, behavior: "smooth" });
  await expect.poll(() => window.scrollY).toBeLessThan(6000);
  addAbove(300);
  await expect.poll(() => window.scrollY).toBe(0);
});

test("the page is where it was after a dialog", async () => {
  await scrollTo(2000);
  // While the lock is held, changes in height only renew the noted place and don't move the page.
  const lease = scrollLocks.acquire();
  await drawFrames();
  lease.release();
  await drawFrames();
  expect(window.scrollY).toBe(2000);
  addAbove(300);
  await expect.poll(() => window.scrollY).toBe(2300);
});

test("who goes to the top sees what joins the page just as they arrive, and is held where they read on", async () => {
  // Here the browser itself holds the place.
  (root.querySelector("style") as HTMLStyleElement).textContent = "* { margin: 0 }";
  // Whether the browser holds the place is read from the styles at the first scroll, so they had
  // to be replaced before this one.
  await scrollTo(3000);
  await drawFrames();
  scrollToTop();
  while (window.scrollY >= 8) await new Promise(requestAnimationFrame);
  // It arrives while the page is at work, and still believes to be on the way.
  const begin = performance.now();
  while (performance.now() - begin < 150);
  addAbove(150);
  await drawFrames();
  await expect.poll(() => window.scrollY).toBe(0);
  // The gesture gives the browser its anchoring back, and so 500 px become 650 below.
  window.dispatchEvent(new Event("wheel"));
  await scrollTo(500);
  await drawFrames();
  addAbove(150);
  await expect.poll(() => window.scrollY).toBe(650);
});
