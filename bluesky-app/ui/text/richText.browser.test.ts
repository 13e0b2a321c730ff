import { render } from "lit-html";
import { afterEach, expect, test, vi } from "vitest";
import type { NodeToken, RichTextToken } from "../../core/richText/richTextHelpers.ts";
import type { Facet, FacetFeature } from "../../core/wire.ts";
import { richTextTemplate, richTextTokensTemplate, truncateUrl } from "./richText.ts";

const holder = document.createElement("div");
const getContainer = () => holder.querySelector<HTMLElement>(".rich-text")!;
const getContent = () => getContainer().firstElementChild!;
const getMarkup = () =>
  getContent()
    .innerHTML.replace(/<!--.*?-->/g, "")
    .replace(/\s+>/g, ">");

afterEach(() => vi.restoreAllMocks());

test.each([
  ["https://example.com/", "example.com"],
  ["https://Example.com:8080/a?b#c", "example.com:8080/a?b#c"],
  [`https://example.com/${"a".repeat(14)}`, `example.com/${"a".repeat(14)}`],
  [`https://example.com/${"a".repeat(15)}`, `example.com/${"a".repeat(12)}...`],
  ["example.com/a-page-with-a-long-name", "example.com/a-page-with-a-long-name"],
  ["ftp://example.com/a-page-with-a-long-name", "ftp://example.com/a-page-with-a-long-name"],
  ["https://pt.wikipedia.org/wiki/São_Tomé", "pt.wikipedia.org/wiki/São_Tomé"],
  ["https://example.com/%EC%84%9C%ec%9a%b8?%E2%9C%93#%F0%9F%8F%94", "example.com/서울?✓#🏔"],
  // As people see them, each vowel sign belongs to its letter.
  [`https://example.com/${"नि".repeat(15)}`, `example.com/${"नि".repeat(12)}...`],
  ["https://example.com/ü%2F%20%FF", "example.com/ü%2F%20%FF"],
  // No-break space, zero-width space, right-to-left override, a filler that looks like nothing.
  ["https://example.com/%C2%A0", "example.com/%C2%A0"],
  ["https://example.com/%E2%80%8B", "example.com/%E2%80%8B"],
  ["https://example.com/%E2%80%AE", "example.com/%E2%80%AE"],
  ["https://example.com/%E3%85%A4", "example.com/%E3%85%A4"],
  ["https://서울.example/서울", "xn--2i4bq6h.example/서울"],
])("the link text %s becomes %s", (text, shortened) => {
  expect(truncateUrl(text)).toBe(shortened);
});

const facet = (...features: unknown[]): Facet => ({
  index: { byteStart: 0, byteEnd: 4 },
  features: features as FacetFeature[],
});
const feature = (kind: string, members: object) => ({ $type: `app.bsky.richtext.facet#${kind}`, ...members });
test.each([
  [
    [feature("link", { uri: "https://example.com/x" })],
    '<a dir="auto" target="_blank" rel="noopener noreferrer" href="https://example.com/x">text</a>',
  ],
  [
    [feature("link", { uri: "javascript:alert(1)" })],
    '<a dir="auto" target="_blank" rel="noopener noreferrer" href="">text</a>',
  ],
  [[feature("tag", { tag: "a b" })], '<a dir="auto" href="/hashtag/a%20b">text</a>'],
  [
    [feature("mention", { did: "did:plc:a" }), feature("link", { uri: "https://example.com" })],
    '<a dir="auto" href="/profile/did:plc:a" data-hover-did="did:plc:a">text</a>',
  ],
  [[feature("mention", {})], '<a dir="auto" href="#" data-hover-did="">text</a>'],
  [[], "text", "no feature found for facet"],
  [[{ $type: "x.y#z" }], "text", "unknown facet type x.y#z"],
  [[{ $type: "blue.moji.richtext.facet" }], "text"],
])("the features %j", (features, markup, warning?: string) => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  render(richTextTemplate({ text: "text", facets: [facet(...features)] }), holder);
  const expected = document.createElement("div");
  expected.innerHTML = markup;
  const actual = document.createElement("div");
  actual.innerHTML = getMarkup();
  expect(actual.isEqualNode(expected), actual.innerHTML).toBe(true);
  expect(warn.mock.calls.map(([message]) => message)).toEqual(warning ? [warning] : []);
});

test("the console is told once of a text with many unknown facets", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const unknown = (index: number) => ({
    ...facet({ $type: `x.y#${index}` }),
    index: { byteStart: index, byteEnd: index + 1 },
  });
  render(richTextTemplate({ text: "text", facets: [0, 1, 2].map(unknown) }), holder);
  expect(getMarkup()).toBe("text");
  expect(warn).toHaveBeenCalledOnce();
});

test("a text keeps its own white space and gets none from its container", () => {
  const text = "  one\n\n<b>two</b> ";
  render(richTextTemplate({ text }), holder);
  expect(getContainer().textContent).toBe(text);
  expect(getContent().childElementCount).toBe(0);
});

test.each([
  ["a中".repeat(150), true],
  ["ReactでTypeScriptを使ってWebアプリを作った。iPhoneのSafariでもOK。".repeat(6), false],
  ["this 👏 is👏how👏we👏all👏do👏it👏".repeat(9), false],
])("only a text whose scripts take turns without end is laid out late: %.20s", (text, isLate) => {
  render(richTextTemplate({ text }), holder);
  expect(getContainer().matches(".rich-text-late")).toBe(isLate);
});

test("a block takes one line feed on each side; what is about to be replaced keeps its room unseen", () => {
  const block: NodeToken = { type: "block", node: { tag: "hr" } };
  const inline: NodeToken = { type: "inline", node: { tag: "gone" } };
  const moji = facet({ $type: "blue.moji.richtext.facet" });
  const tokens: RichTextToken[] = [
    { type: "text", value: "above\n\n" },
    block,
    { type: "text", value: "\nbelow\n" },
    inline,
    { type: "facet", facet: moji, text: ":cat:" },
  ];
  const renderNodeToken = ({ node }: NodeToken) => (node.tag === "hr" ? document.createElement("hr") : null);
  const placeholderFacetTypes = new Set(["blue.moji.richtext.facet"]);
  render(richTextTokensTemplate({ tokens, renderNodeToken, placeholderFacetTypes }), holder);
  expect(getMarkup()).toBe(
    'above\n<div class="rich-text-block"><hr></div>below\n' +
      '<span class="rich-text-facet-pending" aria-hidden="true">:cat:</span>',
  );
});

test.each([
  ["🐈🎉", true],
  ["🐈 🎉", false],
  ["🐈!", false],
  ["🐈".repeat(8), false],
  ["", false],
])("%j is emoji only: %s", (text, isEmojiOnly) => {
  render(richTextTemplate({ text }), holder);
  expect(getContainer().classList.contains("rich-text-emoji-only")).toBe(isEmojiOnly);
});
