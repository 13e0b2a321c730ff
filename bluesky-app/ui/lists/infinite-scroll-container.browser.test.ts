import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { frames } from "../testKit.ts";
import { InfiniteScrollContainer, type LoadMoreDetail } from "./infinite-scroll-container.ts";
import { loadMoreHandler } from "./paging.ts";

let resumes: (() => void)[] = [];

function makeList(attributes: Record<string, string>, height: number): InfiniteScrollContainer {
  const list = new InfiniteScrollContainer();
  for (const [name, value] of Object.entries(attributes)) list.setAttribute(name, value);
  list.innerHTML = `<div id="rows" style="height: ${height}px"></div>`;
  list.addEventListener("load-more", (event) => {
    resumes.push((event as CustomEvent<LoadMoreDetail>).detail.resume);
  });
  document.body.append(list);
  return list;
}
const setHeight = (height: number) => {
  document.querySelector<HTMLElement>("#rows")!.style.height = `${height}px`;
};
/** Watchers report a frame after they have begun. */
const settle = () => frames(5);

beforeEach(async () => {
  await page.viewport(800, 600);
  resumes = [];
});
afterEach(() => {
  document.body.replaceChildren();
  window.scrollTo(0, 0);
});

test("asks once the end comes near, and again as long as new pages don't fill the distance", async () => {
  makeList({ lookahead: "500px" }, 2000);
  await settle();
  expect(resumes).toHaveLength(0);
  window.scrollTo(0, 1000);
  await vi.waitFor(() => expect(resumes).toHaveLength(1));
  window.scrollTo(0, 0);
  window.scrollTo(0, 1400);
  await settle();
  expect(resumes).toHaveLength(1);
  resumes[0]!();
  await vi.waitFor(() => expect(resumes).toHaveLength(2));
  setHeight(9000);
  resumes[1]!();
  await settle();
  expect(resumes).toHaveLength(2);
});

test("pages of which nothing is shown come without a pause only for a while", async () => {
  const list = makeList({}, 100);
  let pages = 0;
  list.addEventListener("load-more", (event) => {
    const load = () => {
      pages += 1;
      list.setAttribute("page", String(pages));
      if (pages === 5) setHeight(200);
    };
    void loadMoreHandler(`page ${pages}`, load)(event as CustomEvent<LoadMoreDetail>);
  });
  await vi.waitFor(() => expect(pages).toBeGreaterThan(14));
  await settle();
  await settle();
  expect(pages).toBe(15);
});

test("asks for nothing while it is disabled, and anew as soon as it no longer is", async () => {
  const list = makeList({ disabled: "" }, 100);
  await settle();
  expect(resumes).toHaveLength(0);
  list.removeAttribute("disabled");
  await vi.waitFor(() => expect(resumes).toHaveLength(1));
  // The end was reached, nobody resumed; then the list was loaded anew.
  list.toggleAttribute("disabled", true);
  await settle();
  list.toggleAttribute("disabled", false);
  await vi.waitFor(() => expect(resumes).toHaveLength(2));
});

test("an inverted list grows at its top", async () => {
  makeList({ lookahead: "0px", inverted: "" }, 5000);
  window.scrollTo(0, 4000);
  await settle();
  expect(resumes).toHaveLength(0);
  window.scrollTo(0, 0);
  await vi.waitFor(() => expect(resumes).toHaveLength(1));
});

test("a list that is taken out while a page loads waits for that page, and goes on after it", async () => {
  const list = makeList({}, 100);
  await vi.waitFor(() => expect(resumes).toHaveLength(1));
  list.remove();
  document.body.append(list);
  await settle();
  expect(resumes).toHaveLength(1);
  list.remove();
  resumes[0]!();
  document.body.append(list);
  await vi.waitFor(() => expect(resumes).toHaveLength(2));
});
