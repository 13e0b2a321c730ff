/*
 * Checks how a text is cut into typed pieces when parsers for links, codes, hashtags and emojis
 * work together. A table gives texts with the pieces expected, in order. Two further tests feed
 * long input: one that what goes on too long stays text, the other that the time needed doesn't
 * grow with the square of the length.
 */
import { npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { growsQuadratically } from "../../../tools/growth.ts";
import { parseContent } from "./parseContent.ts";
import {
  bareEventParser,
  bareMentionParser,
  emojiParser,
  eventParser,
  hashtagParser,
  invoiceParser,
  mentionParser,
  urlParser,
  websocketUrlParser,
} from "./parsers.ts";

/**
 * Several of these can match in the same place. The table expects a link with "#tag" at its end to
 * stay one piece, although hashtagParser is in the list too.
 */
const parsers = [
  eventParser,
  mentionParser,
  urlParser,
  invoiceParser,
  websocketUrlParser,
  bareEventParser,
  bareMentionParser,
  hashtagParser,
  emojiParser,
];
/**
 * Encoded properly, so its checksum is right. The case that changes the last character expects
 * plain text, as the checksum no longer fits.
 */
const npub = npubEncode("a".repeat(64));
/**
 * After "note1" a code has 58 characters: 52 for the 32 bytes of an id and 6 for the checksum. One
 * more "q" in the table must therefore be left over as text.
 */
const note = "q".repeat(58);

// Line breaks next to pictures are the least obvious cases. "a\n\n" before a picture becomes
// "a\n", and the break after the second picture is gone from "b ", while before a video "a\n"
// keeps its break. Pictures with nothing but whitespace between them become one piece, and words
// between them start a new one.
test.for<[text: string, nodes: [type: string, data: string | string[]][]]>([
  [" \n ", []],
  [
    "See https://a.example/b.",
    [
      ["text", "See "],
      ["url", "https://a.example/b"],
      ["text", "."],
    ],
  ],
  [
    "(https://a.example/b)",
    [
      ["text", "("],
      ["url", "https://a.example/b"],
      ["text", ")"],
    ],
  ],
  ["https://a.example/a_(b)", [["url", "https://a.example/a_(b)"]]],
  [
    "https://a.example/b，c",
    [
      ["url", "https://a.example/b"],
      ["text", "，c"],
    ],
  ],
  ["https://a.example/A.PNG?w=1#tag", [["images", ["https://a.example/A.PNG?w=1#tag"]]]],
  ["https://a.example/?filename=b.mp4", [["media", "https://a.example/?filename=b.mp4"]]],
  ["https://youtu.be/abc", [["youtube", "https://youtu.be/abc"]]],
  ["https://x.com/a/status/1", [["x-post", "https://x.com/a/status/1"]]],
  [
    "a\n\nhttps://a.example/1.png \n https://a.example/2.png\nb https://a.example/3.png",
    [
      ["text", "a\n"],
      ["images", ["https://a.example/1.png", "https://a.example/2.png"]],
      ["text", "b "],
      ["images", ["https://a.example/3.png"]],
    ],
  ],
  [
    "a\nhttps://a.example/1.mp4",
    [
      ["text", "a\n"],
      ["media", "https://a.example/1.mp4"],
    ],
  ],
  [
    `(${npub})`,
    [
      ["text", "("],
      ["mention", `nostr:${npub}`],
      ["text", ")"],
    ],
  ],
  [
    `hi @${npub}`,
    [
      ["text", "hi "],
      ["mention", `nostr:${npub}`],
    ],
  ],
  [
    `作者は${npub}です`,
    [
      ["text", "作者は"],
      ["mention", `nostr:${npub}`],
      ["text", "です"],
    ],
  ],
  [`${npub}.example`, [["text", `${npub}.example`]]],
  [`${npub}@pay.example`, [["text", `${npub}@pay.example`]]],
  [`x${npub} ${npub}/a`, [["text", `x${npub} ${npub}/a`]]],
  [`${npub.slice(0, -1)}q`, [["text", `${npub.slice(0, -1)}q`]]],
  [
    `nostr:note1${note}q`,
    [
      ["event", `nostr:note1${note}`],
      ["text", "q"],
    ],
  ],
  [
    "lnbc20u1pqqq LNBC20U1PQQQ",
    [
      ["invoice", "lnbc20u1pqqq"],
      ["text", " LNBC20U1PQQQ"],
    ],
  ],
  ["wss://relay.example/", [["websocket-url", "wss://relay.example/"]]],
  [
    "a#猫 12:30:45",
    [
      ["text", "a"],
      ["hashtag", "#猫"],
      ["text", " 12"],
      ["emoji", ":30:"],
      ["text", "45"],
    ],
  ],
])("%j is cut into its pieces", ([text, nodes]) => {
  // Pairs keep the table short. The data is a list for pictures and a string for the other types.
  expect(parseContent(text, parsers).map(({ type, data }) => [type, data])).toEqual(nodes);
});

test("what only begins like a hashtag, an emoji or a code, and has no end, is text", () => {
  for (const start of ["#", ":", "nostr:nprofile1"]) {
    // The colon at the end would close an emoji, so for ":" it is the length of the name that
    // makes it text.
    const text = `${start}${"a".repeat(20_000)}:`;
    expect(parseContent(text, parsers).map(({ type }) => type)).toEqual(["text"]);
  }
});

test.for(["#a ", "http://", "nostr:npub1", ":a", "lnbc1", "\n ", "https://a.example/b.png\n"])(
  "a text of %j takes no longer for each character when it is long",
  (part) => {
    const isSlow = growsQuadratically((size) =>
      parseContent(`a${part.repeat(size / part.length)}b`, parsers),
    );
    expect(isSlow).toBe(false);
  },
);
