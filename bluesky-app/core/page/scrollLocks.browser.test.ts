/*
 * Measures in a real layout whether a scroll lock keeps posts at the same place on the screen
 * while it holds and after it ends. The manager asks for its container on the first lease, so
 * `showPage` has to run before `acquire`. Leases have to be released before the page is removed,
 * because unlocking still measures that page.
 */
import "../../styles/bottom-sheet.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ScrollLockManager } from "./scrollLocks.ts";

let page: HTMLElement;
let locks: ScrollLockManager;

const element = <Found extends HTMLElement>(selector: string): Found => {
  const found = page.querySelector<Found>(selector);
  if (!found) throw new Error(`No ${selector}`);
  return found;
};

function showPage(content: string): void {
  document.body.style.margin = "0";
  page = document.createElement("div");
  // The border shows whether a pinned header gets the column's inner width: 504 px across less 2
  // px on either side makes 500.
  page.style.cssText = "width: 500px; margin-inline: auto; border-inline: 2px solid";
  page.innerHTML = `<style>
      header { position: sticky; top: 0; height: 50px }
      [data-scroll-lock-sticky] { position: sticky; top: 0; height: 40px }
    </style>${content}`;
  document.body.append(page);
}

beforeEach(() => {
  locks = new ScrollLockManager();
  locks.setContainerProvider(() => page);
});
afterEach(() => {
  locks.releaseAll();
  page?.remove();
  vi.restoreAllMocks();
});

const POSTS = `<div id="post" style="height: 5000px"></div>`;

test("the page stands still under two dialogs and is back at its place when the last has gone", () => {
  showPage(`<header></header><main>${POSTS}</main>`);
  window.scrollTo(0, 1000);
  const topOfPost = element("#post").getBoundingClientRect().top;

  const first = locks.acquire();
  const second = locks.acquire();
  // The fixed body leaves the window nothing to scroll, so it reads 0, while `pageOffset` answers
  // from the offset kept at locking.
  expect([window.scrollY, locks.pageOffset]).toEqual([0, 1000]);
  // 1000 px scrolled less the header's 50 px, since the pinned header no longer takes up room
  // above `main`.
  expect(element("main").style.marginTop).toBe("-950px");
  expect(element("#post").getBoundingClientRect().top).toBeCloseTo(topOfPost, 0);
  const header = element("header").getBoundingClientRect();
  expect([header.top, header.left, header.width]).toEqual([0, page.getBoundingClientRect().left + 2, 500]);
  page.style.width = "400px";
  window.dispatchEvent(new Event("resize"));
  expect(element("header").getBoundingClientRect().width).toBe(400);

  first.release();
  // A lease counts once: releasing it again must not use up the second one.
  first.release();
  expect(document.body.style.position).toBe("fixed");
  second.release();
  expect(window.scrollY).toBe(1000);
  expect(element("#post").getBoundingClientRect().top).toBeCloseTo(topOfPost, 0);
  expect([document.body, element("main"), element("header")].map((one) => one.style.cssText)).toEqual([
    "margin: 0px;",
    "",
    "",
  ]);
});

test("a phone that is turned under a dialog shows the same post afterwards", () => {
  const posts = `<p style="aspect-ratio: 1; margin: 0"></p>`.repeat(20);
  showPage(`<header></header><main>${posts}</main>`);
  // At 500 px each post is 500 px high, so the eleventh starts at 50 + 10 × 500 = 5050 and its top
  // is 50 px above the view. At 300 px it starts 2000 px earlier, which the margin makes up for by
  // going from -5050 to -3050 px.
  window.scrollTo(0, 5100);
  const post = element("p:nth-child(11)");
  const { top } = post.getBoundingClientRect();
  const lease = locks.acquire();
  page.style.width = "300px";
  window.dispatchEvent(new Event("resize"));
  expect(post.getBoundingClientRect().top).toBeCloseTo(top, 0);
  lease.release();
  expect(post.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

test("a page whose content has a padding does not jump", () => {
  showPage(`<style>main { padding-top: 16px }</style><header></header><main>${POSTS}</main>`);
  const topOfPost = element("#post").getBoundingClientRect().top;
  const lease = locks.acquire();
  // Replacing the padding of 16 px by the lock's 0.05 px would lift the post by almost 16 px.
  expect(element("#post").getBoundingClientRect().top).toBeCloseTo(topOfPost, 0);
  lease.release();
  expect(element("#post").getBoundingClientRect().top).toBeCloseTo(topOfPost, 0);
});

test("a dialog in a page without a header keeps its own in place", () => {
  showPage(`<dialog open><header id="own"></header></dialog><main>${POSTS}</main>`);
  locks.acquire();
  expect(element("#own").classList).not.toContain("scroll-lock-pinned");
});

test("a tab bar that is stuck at the top is pinned in place of the header that scrolled away", () => {
  showPage(`<header style="position: static"></header>
    <main><div style="height: 300px"></div><div data-scroll-lock-sticky></div>${POSTS}</main>`);
  // The bar's 40 px give a margin of -960 px, and the static header of 50 px puts `main` at -910.
  // The offset kept for `main` is 1000 - 910 - 40 = 50, so unlocking scrolls to 50 + 910 + 40 =
  // 1000.
  window.scrollTo(0, 1000);
  const topOfPost = element("#post").getBoundingClientRect().top;
  const lock = locks.acquire();
  expect(element("[data-scroll-lock-sticky]").classList).toContain("scroll-lock-pinned");
  expect(element("header").classList).not.toContain("scroll-lock-pinned");
  expect(element("#post").getBoundingClientRect().top).toBeCloseTo(topOfPost, 0);
  lock.release();
  expect(window.scrollY).toBe(1000);
});

test("leaving for another page: the page left has its offset at once, and late releases move nothing", () => {
  showPage(`<header></header><main>${POSTS}</main>`);
  window.scrollTo(0, 1000);
  const lease = locks.acquire();
  locks.releaseAll();
  expect(window.scrollY).toBe(1000);
  window.scrollTo(0, 300);
  // `releaseAll` has emptied the set of leases, so this one returns before it touches the page.
  lease.release();
  expect(window.scrollY).toBe(300);
});

test("the list that the dialog was opened from can't scroll meanwhile", () => {
  showPage(
    `<main><div id="list" style="height: 100px; overflow: auto scroll"><button></button>${POSTS}</div></main>`,
  );
  const lease = locks.acquire({ target: element("button") });
  expect(getComputedStyle(element("#list")).overflowY).toBe("hidden");
  lease.release();
  // Both axes come back, because the inline shorthand is saved as a whole.
  expect(element("#list").style.overflow).toBe("auto scroll");
});

test("the window stays where it is when the owner asks for it", () => {
  showPage(`<main>${POSTS}</main>`);
  window.scrollTo(0, 700);
  locks.acquire().release({ restoreScroll: false });
  expect(document.body.style.position).toBe("");
  // The locked window stood at 0, and nothing scrolls it back to 700.
  expect(window.scrollY).toBe(0);
});

test("without a page there is nothing to lock, and dialogs open all the same", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const lease = new ScrollLockManager().acquire();
  expect(warn).toHaveBeenCalledWith("ScrollLock: no current page container found; skipping lock");
  lease.release();
  expect(document.body.style.position).toBe("");
});
