/*
 * Checks in a real browser where the base styles let Korean and Chinese words break. The helper
 * measures a word on one unbroken line, narrows the paragraph so that it ends mid-word, and counts
 * the lines the word then covers.
 */
import { expect, onTestFinished, test } from "vitest";
import "./base.css";

/** How many lines the word takes in a paragraph whose first line has room for half of it, whatever letters there are. */
function countWordLines(text: string, word: string, attributes = ""): number {
  const box = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => box.remove());
  box.innerHTML = `<p style="white-space: nowrap"><span ${attributes}>${text}</span></p>`;
  const paragraph = box.querySelector("p") ?? expect.fail();
  const node = box.querySelector("span")?.firstChild ?? expect.fail();
  const range = document.createRange();
  range.setStart(node, text.indexOf(word));
  range.setEnd(node, text.indexOf(word) + word.length);
  const { left, width } = range.getBoundingClientRect();
  // A word that starts 60 pixels in and is 40 wide gives a paragraph 80 wide.
  paragraph.style.width = `${left + width / 2 - paragraph.getBoundingClientRect().left}px`;
  paragraph.style.whiteSpace = "normal";
  // Pieces on one line share their top edge, so distinct tops are lines.
  return new Set(Array.from(range.getClientRects(), ({ top }) => top)).size;
}

test("Korean texts of the client keep their words whole, what people write breaks as its own script does", () => {
  const { documentElement: html } = document;
  html.lang = "ko";
  onTestFinished(() => html.removeAttribute("lang"));
  expect(countWordLines("메시지를 보려면 동기화하세요", "보려면")).toBe(1);
  // This word is twice as wide as the paragraph, so even a line of its own can't hold it whole.
  expect(countWordLines("아주아주아주아주긴단어", "아주아주아주아주긴단어")).toBeGreaterThan(1);
  expect(countWordLines("你好你好你好 天气很好", "天气很好", 'dir="auto"')).toBe(2);
});
