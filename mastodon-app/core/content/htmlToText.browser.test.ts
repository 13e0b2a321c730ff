import type { mastodon } from "masto";
import { expect, it } from "vitest";
import { extractHashtags } from "./extractHashtags.ts";
import { htmlToText } from "./htmlToText.ts";
import { statusPeek } from "./statusPeek.ts";

const LINK = `<a href="https://a.example/long/way"><span class="invisible">https://</span><span class="ellipsis">a.example/lo</span><span class="invisible">ng/way</span></a>`;

it.each([
  ["", ""],
  ["<p>One &amp; two</p><p>Three<br>four</p>", "One & two\n\nThree\nfour"],
  ["<p>One</p><br><br><br><br><br>Two", "One\n\nTwo"],
  ["<ul><li>One</li><li>Two</li></ul>", "One\nTwo"],
  [`See ${LINK}`, "See a.example/lo…"],
  ["<p>a < b</p>", "a < b"],
])("reads %j", (html, text) => expect(htmlToText(html)).toBe(text));

it("reads a whole link when asked to, and what was changed before", () => {
  expect(htmlToText(LINK, { truncateLinks: false })).toBe("https://a.example/long/way");
  expect(htmlToText("<b>One</b> two", { preProcess: (parsed) => parsed.querySelector("b")?.remove() })).toBe(
    "two",
  );
});

it("tells a post in a few words", () => {
  const createPost = (content: string, more: object = {}) =>
    ({ content, account: {}, ...more }) as mastodon.v1.Status;
  const inner = createPost("Inner");
  const quoted = createPost("Quoted", { quote: { quotedStatus: { ...inner, id: "3" } } });
  const post = createPost(`<p class="quote-inline">RE: link</p><p>Text</p>`, {
    poll: { options: [{ title: "Yes" }, { title: "No" }] },
    mediaAttachments: [{ type: "image" }, { type: "video" }, { type: "unknown" }],
    quote: { quotedStatus: { ...quoted, id: "2" } },
  });
  expect(statusPeek(post)).toBe("Text\n\n📊:\n• Yes\n• No 🖼️📹\n\n❝\nQuoted\n\n❝\nInner\n❞\n❞");
  for (const [state, filtered] of [["muted_account"], ["accepted", [{ filter: { filterAction: "hide" } }]]]) {
    const quote = { state, quotedStatus: { ...quoted, id: "2", filtered } };
    expect(statusPeek(createPost("Text", { quote }))).toBe("Text");
  }
  expect(statusPeek(createPost("Text", { spoilerText: "Warning" }))).toBe("Warning");
  expect(statusPeek(createPost("Text", { spoilerText: " ", mediaAttachments: [] }))).toBe("Text");
});

it("finds the hashtags of a post, and runs nothing in it", () => {
  const html = `<a class="hashtag">#Art</a> <a class="mention hashtag"> ##<span>日本</span></a> <a>#no</a> <img src=x onerror="document.title='#attack'">`;
  expect(extractHashtags(html)).toEqual(["Art", "日本"]);
  expect(extractHashtags(`<a class="hashtag">Art</a>`)).toEqual([]);
  expect(document.title).not.toBe("#attack");
});
