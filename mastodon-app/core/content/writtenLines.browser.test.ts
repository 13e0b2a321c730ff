/*
 * Checks in a real browser how the styles lay out written text: the side on which the sign of a
 * name or tag stands, where words may break, and that code doesn't wrap. The tests read measured
 * positions and computed styles, so the base stylesheet has to be loaded.
 */
import "../../styles/base.css";
import { afterEach, expect, test } from "vitest";
import { enhanceContent } from "./enhanceContent.ts";

afterEach(() => document.body.replaceChildren());

test("a name in an Arabic line keeps its sign before it, and a tag of that language after", () => {
  document.body.innerHTML = `<div class="content"><p>مرحبا <a href="/1">@<span>jonas</span></a> ثم <a href="/2">#<span>سلام</span></a></p></div>`;
  const isSignLeft = [...document.querySelectorAll("a")].map(({ firstChild, lastElementChild }) => {
    const range = document.createRange();
    range.selectNode(firstChild as Text);
    return range.getBoundingClientRect().left < (lastElementChild?.getBoundingClientRect().left ?? 0);
  });
  expect(isSignLeft).toEqual([true, false]);
});

// The nearest language counts, not just the page's: a Chinese post in a Korean page breaks
// normally, and so does one with `dir="auto"` that states no language.
test.each([
  ["ko", "<p>", "keep-all"],
  ["en", '<div lang="ko" dir="auto"><p dir="auto">', "keep-all"],
  ["en", "<p>", "normal"],
  ["ko", '<div lang="zh"><p>', "normal"],
  ["ko", '<div dir="auto"><p>', "normal"],
])("in a page in %s the lines of %s break as they are read: %s", (lang, markup, wordBreak) => {
  document.documentElement.lang = lang;
  document.body.innerHTML = markup;
  const text = document.querySelector("p");
  expect(text && getComputedStyle(text).wordBreak).toBe(wordBreak);
  // The clean-up after each test empties only the body, so the page's language is put back here.
  document.documentElement.lang = "en";
});

test("long code keeps the lines in which it was written", () => {
  const draw = (code: string) => {
    const html = enhanceContent(`<pre><code>${code}</code></pre>`);
    document.body.innerHTML = `<div class="content">${html}</div>`;
    return document.querySelector("code")?.scrollHeight;
  };
  // A line of 14,000 characters must be as high as one of 13, which holds only if it never wraps.
  expect(draw("open the gate ".repeat(1000))).toBe(draw("open the gate"));
});
