import { expect, test } from "vitest";
import {
  EMBEDDED_EVENT_REGEX,
  EMBEDDED_MENTION_REGEX,
  EMOJI_REGEX,
  EMOJI_SHORT_CODE_REGEX,
  HASHTAG_REGEX,
  LN_INVOICE_REGEX,
  URL_REGEX,
  WS_URL_REGEX,
  X_URL_REGEX,
  YOUTUBE_URL_REGEX,
} from "./patterns.ts";

const code = "q".repeat(58);

test.each<[RegExp, string, string[]]>([
  [
    URL_REGEX,
    "See https://x.example/a_(b)?q=ü#z. And (HTTP://y.example/c)!",
    ["https://x.example/a_(b)?q=ü#z", "HTTP://y.example/c)"],
  ],
  [
    URL_REGEX,
    "見て https://x.example/日本語。 【https://y.example/b】",
    ["https://x.example/日本語", "https://y.example/b"],
  ],
  [
    URL_REGEX,
    "https://x.example/Washington,_D.C. (https://x.example/@52.5,-13,17z), 'https://x.example/Schindler's_List'",
    [
      "https://x.example/Washington,_D.C",
      "https://x.example/@52.5,-13,17z)",
      "https://x.example/Schindler's_List",
    ],
  ],
  [
    URL_REGEX,
    "https://x.example/a,https://x.example/b;nostr:npub1 https://x.example's https://x.example/c, d",
    ["https://x.example/a", "https://x.example/b", "https://x.example", "https://x.example/c"],
  ],
  [
    URL_REGEX,
    "https://x.example,I like it; https://y.example;so do I, https://z.example?q=a,b",
    ["https://x.example", "https://y.example", "https://z.example?q=a,b"],
  ],
  [
    URL_REGEX,
    "https://x.example/thread,1234,5, https://x.example/a,b;c, https://x.example/$1, https://x.example/O'B, https://x.example/d,",
    [
      "https://x.example/thread,1234,5",
      "https://x.example/a,b;c",
      "https://x.example/$1",
      "https://x.example/O'B",
      "https://x.example/d",
    ],
  ],
  [
    URL_REGEX,
    "「https://x.example/a」https://x.example/b、と https://x.example/c، „https://x.example/d“ https://x.example/e🎉 https://x.example/f। <https://x.example/g>",
    ["a", "b", "c", "d", "e", "f", "g"].map((path) => `https://x.example/${path}`),
  ],
  [
    URL_REGEX,
    "詳しくはhttps://x.exampleを見て。https://x.example/aです、https://x.example에서 https://x.example谢谢 https://x.example/JR東日本/さくら https://www.bücher.example https://x.example/wiki/ひらがな",
    [
      "https://x.example",
      "https://x.example/a",
      "https://x.example",
      "https://x.example",
      "https://x.example/JR東日本/さくら",
      "https://www.bücher.example",
      "https://x.example/wiki/ひらがな",
    ],
  ],
  [WS_URL_REGEX, "wss://relay.example/, http://x.example", ["wss://relay.example/"]],
  [
    EMBEDDED_EVENT_REGEX,
    `nostr:note1${code} nostr:note1${code.slice(1)} nostr:nevent1q nostr:npub1${code}`,
    [`nostr:note1${code}`, "nostr:nevent1q"],
  ],
  [
    EMBEDDED_MENTION_REGEX,
    `nostr:npub1${code} nostr:nprofile1qq`,
    [`nostr:npub1${code}`, "nostr:nprofile1qq"],
  ],
  [HASHTAG_REGEX, "#風見鶏 ＃猫 #wind-vane #a_b", ["#風見鶏", "＃猫", "#wind", "#a_b"]],
  [HASHTAG_REGEX, "#هوش\u200cمصنوعی #क्\u200dया\u200d 👩", ["#هوش\u200cمصنوعی", "#क्\u200dया"]],
  [LN_INVOICE_REGEX, "lnbc20m1pvjluezb lntb1qq", ["lnbc20m1pvjluez", "lntb1qq"]],
  [EMOJI_SHORT_CODE_REGEX, "12:30:45 :party_1:", [":30:", ":party_1:"]],
  [EMOJI_REGEX, "a 🥳 b ❤️", ["🥳", "❤", "\uFE0F"]],
])("%s in %s", (pattern, text, matches) => {
  expect(text.match(pattern)).toEqual(matches);
});

test.each([
  ["https://www.youtube.com/watch?v=a-b&t=5#x", YOUTUBE_URL_REGEX],
  ["https://m.youtube.com/shorts/abc", YOUTUBE_URL_REGEX],
  ["https://youtu.be/abc?t=1", YOUTUBE_URL_REGEX],
  ["https://youtube.com/@channel", undefined],
  ["https://x.com/anna/status/12?s=20", X_URL_REGEX],
  ["https://www.twitter.com/#!/anna/statuses/12", X_URL_REGEX],
  ["https://notx.com/anna/status/12", undefined],
  ["https://archive.example/https://x.com/anna/status/12", undefined],
  ["https://archive.example/https://youtu.be/abc", undefined],
])("%s is embedded by %s", (url, pattern) => {
  expect([YOUTUBE_URL_REGEX, X_URL_REGEX].find((one) => one.test(url))).toBe(pattern);
});
