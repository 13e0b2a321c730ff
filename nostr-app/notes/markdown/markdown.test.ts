/*
 * Tests the Markdown functions without a browser: telling Markdown from plain text, estimating
 * reading time, and turning a text into a tree. Trees are compared as one line of text, which the
 * helpers in the middle write. The last test guards the running time, since a text of nothing but
 * brackets could otherwise make a search start over at each of them.
 */
import type { Nodes } from "hast";
import { noteEncode, npubEncode, nsecEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { growsQuadratically } from "../../../tools/growth.ts";
import { createMarkdownTree } from "./createMarkdownTree.ts";
import { endQuotes } from "./endQuotes.ts";
import { estimateReadingMinutes } from "./estimateReadingMinutes.ts";
import { isMarkdownContent } from "./isMarkdownContent.ts";
import { isolateNoteReferenceLines } from "./isolateNoteReferenceLines.ts";

// One weak sign is not enough, so bold alone fails while a heading with bold passes. A code fence,
// a table's ruler or a picture is enough alone. Links with an empty label or target don't count.
test.for<[text: string, isMarkdown: boolean]>([
  ["a **bold** word", false],
  ["# Title\na **bold** word", true],
  ["```\ncode", true],
  ["| a |\n| :--- |", true],
  ["![a picture](https://a.example/b.png)", true],
  ["![a] (b)", false],
  ["[a](https://a.example) and [b](https://b.example/_(c)_)", true],
  ["[a]() and [](b) and [c]", false],
  ["https://a.example/**b**__c__~~d~~", false],
  ["> quoted\n---", true],
  ["#hashtag\n>_<", false],
])("%j is Markdown: %s", ([text, isMarkdown]) => {
  expect(isMarkdownContent(text)).toBe(isMarkdown);
});

// 440 words at 220 a minute give 2, and 450 CJK characters at 300 give 1.5, rounded up to 2. In
// the last case all words are code, which leaves 0 and so the minimum of 1.
test.for<[text: string, minutes: number]>([
  ["", 1],
  ["word ".repeat(440), 2],
  ["猫".repeat(450), 2],
  [`${"word ".repeat(330)} [two words](https://a.example) ![not read](b.png)`, 2],
  [`\`\`\`\n${"word ".repeat(1000)}\`\`\``, 1],
])("the time to read a text (case %#)", ([text, minutes]) => {
  expect(estimateReadingMinutes(text)).toBe(minutes);
});

const npub = npubEncode("a".repeat(64));
const note = noteEncode("b".repeat(64));

/** Elements as `name(value: children)`, so that a whole tree reads as one line. */
function describe(node: Nodes): string {
  if (node.type === "text") return node.value;
  if (node.type !== "root" && node.type !== "element") return "";
  const children = node.children.map(describe).join("");
  if (node.type === "root") return children;
  const { href, value, bech32Id } = node.properties;
  // An empty target is filtered out with the missing ones, so a link whose address was refused
  // reads "a(no)".
  return `${node.tagName}(${[href ?? value ?? bech32Id, children].filter(Boolean).join(": ")})`;
}
const draw = (text: string) => {
  const tree = createMarkdownTree(text, { hasContentTokens: true });
  return tree && describe(tree);
};

// A label before a code disappears with all it holds, even another note. Without an opening
// bracket there is no label, and the brackets stay as text.
test.for<[text: string, elements: string]>([
  [`Hi nostr:${npub}!`, `p(Hi nostr(${npub})!)`],
  [`See [her][nostr:${npub}] and nostr:${note}`, `p(See nostr(${npub}) and nostr(${note}))`],
  [`[a nostr:${note} b][nostr:${npub}]`, `p(nostr(${npub}))`],
  [`][nostr:${npub}]`, `p(][nostr(${npub})])`],
  [`[note](nostr:${note})`, `p(a(${note}: note))`],
  [`[Anna](${npub})`, `p(a(${npub}: Anna))`],
  [`[no](nostr:${nsecEncode(new Uint8Array(32).fill(1))})`, "p(a(no))"],
  ["[no](javascript:alert(1)) [no](/path)", "p(a(no) a(no))"],
  [
    "見てhttps://a.example/b。(https://a.example/c)、<https://a.example/。>",
    "p(見てa(https://a.example/b: https://a.example/b)。(a(https://a.example/c: https://a.example/c))、a(https://a.example/%E3%80%82: https://a.example/。))",
  ],
  ["詳しくはhttps://a.exampleを見て", "p(詳しくはa(https://a.example: https://a.example)を見て)"],
  ["https://a.example에서 만나요", "p(a(https://a.example: https://a.example)에서 만나요)"],
  ["a #tag :cat: lnbc1qqq `#code`", "p(a hashtag(#tag) emoji(:cat:) invoice(lnbc1qqq) code(#code))"],
  ["<b onclick='x'>raw</b>", "p(<b onclick='x'>raw</b>)"],
])("%j is drawn as %j", ([text, elements]) => {
  expect(draw(text)).toBe(elements);
});

// Only the first reference fills its line. It gets a blank line on both sides, while the one after
// "below" stays in its paragraph.
test("a note on a line of its own is a block of its own", () => {
  const text = isolateNoteReferenceLines(`above\n nostr:${note} \nbelow nostr:${note}`);
  expect(draw(text)).toBe(`p(above)\np(nostr(${note}))\np(below nostr(${note}))`);
});

// The second case has a quote sign inside a code block, which must come out unchanged: the block
// is matched whole before its lines could be taken for quotes.
test.for<[text: string, elements: string]>([
  [
    "> Coming?\n> Soon?\nYes.\n> And Bo?\n\nNo.",
    "blockquote(\np(Coming?\nSoon?)\n)\np(Yes.)\nblockquote(\np(And Bo?)\n)\np(No.)",
  ],
  ["```\n> a\nb\n```\n> c\nd", "pre(code(> a\nb\n))\nblockquote(\np(c)\n)\np(d)"],
])("the answer below a quote is no part of it (case %#)", ([text, elements]) => {
  expect(draw(endQuotes(text))).toBe(elements);
});

// Each sign opens one more quote, far beyond the 100 levels that are allowed.
test("a text that nests without end stays as it is", () => {
  expect(draw(">".repeat(3000))).toBeNull();
});

test.for<[part: string, end: string]>([
  ["[", ""],
  ["![", ""],
  ["[a](", ""],
  ["[a](", ")"],
  ["]", ""],
  ["][", ""],
  ["](", ")"],
])("a text of %j before %j takes no longer for each character when it is long", ([part, end]) => {
  // The part's length is divided out, so that every part gives a text of about the same size.
  const write = (size: number) => part.repeat(size / part.length) + end;
  expect(growsQuadratically((size) => isMarkdownContent(write(size)))).toBe(false);
  expect(growsQuadratically((size) => estimateReadingMinutes(write(size)))).toBe(false);
});
