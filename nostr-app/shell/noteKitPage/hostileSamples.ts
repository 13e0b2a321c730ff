/*
 * Builds notes and profiles whose contents are as awkward as a stranger could make them: endless
 * names, reversed text, markup, script addresses, deep nesting and impossible times. A handful of
 * values is put into every tag of many kinds, and the same values fill the profiles of the
 * authors. Everything here is plain data that the note views must show without breaking.
 */
import { naddrEncode } from "nostr-tools/nip19";
import { getLandscape, getPubkey, type NoteSamples, quote, write } from "./writeSample.ts";

/**
 * 9 characters 1111 times make 9999, with spaces at which a line can wrap. The long word below has
 * none, so it tests overflow instead.
 */
const LONG_NAME = "Margaret ".repeat(1111);
const LONG_WORD = "W".repeat(1000);
/** Turns all that follows around, and never ends. */
const TURNED = "\u202Egnp.exe \u2067\u2066\u202D\u200F";
/**
 * Holds live tags, tags already escaped, and placeholders in the style of translation texts, so it
 * shows if a value is parsed as HTML, unescaped once too often or filled in as a template.
 */
const MARKUP = `<img src=x onerror="alert(1)"><script>alert(1)</script><b>bold</b> &lt;i&gt; {{count}} $t(Note)`;
const SCRIPT = "javascript:alert(document.domain)";

/** People whose profiles are as odd as their notes. */
const impostors = {
  longName: { name: LONG_NAME, display_name: LONG_NAME, nip05: `${LONG_WORD}@${LONG_WORD}.example` },
  longWord: { name: LONG_WORD, display_name: LONG_WORD, nip05: "_@x" },
  turned: { name: TURNED, display_name: TURNED, nip05: `${TURNED}@${TURNED}` },
  markup: { name: MARKUP, display_name: MARKUP, picture: SCRIPT, nip05: MARKUP, website: SCRIPT },
  stacked: { name: `Z${"\u0351\u0340\u0329".repeat(300)}algo`, display_name: "\u200B\u00AD\u2060" },
};
/**
 * The key of each profile is also its author's name, from which the signing key is made. The notes
 * below must use the same names to appear with these profiles.
 */
export const hostileProfiles = Object.entries(impostors).map(([name, profile]) =>
  write(name, 0, JSON.stringify(profile)),
);

/** The same value in every field that somebody could fill. */
const fill = (value: string) => [
  ...["d", "title", "name", "summary", "about", "description", "comment", "client", "status"].map((name) => [
    name,
    value,
  ]),
  ...["t", "t"].map((name, index) => [name, `${value}${index}`]),
  ["option", "a", value],
  ["option", "b", value],
  ["r", value, "source"],
  ["i", value],
  ["image", value],
  ["picture", value],
  ["emoji", "x", value],
  ["imeta", `url ${value}`],
  ["relay", value],
  ["rating", value],
  ["p", value],
];
const FILLED_KINDS = [1, 1111, 9802, 20, 1068, 30023, 30311, 39000, 34550, 30030, 39089, 31987, 34235];
/** The text itself is the same for all kinds but highlights. */
const KINDS_WITH_FILLED_TEXT = [1, 9802];
/**
 * Gives one note for each kind, 13 for a value. The tags are the same for all of them, whether or
 * not the kind has a use for them.
 */
const fillAll = (author: string, value: string) =>
  FILLED_KINDS.map((kind) =>
    write(author, kind, KINDS_WITH_FILLED_TEXT.includes(kind) ? value : "And so on.", fill(value)),
  );

/**
 * An event's id depends on its text, so a note can't contain its own id. An address of kind,
 * author and "d" tag is known beforehand, which lets the last note of "Too much of everything"
 * quote itself. All three parts must agree with that note.
 */
const naddr = naddrEncode({ kind: 34235, pubkey: getPubkey("turned"), identifier: "self" });

/** Each quotes the one before it. */
export const nestedNotes = [write("stacked", 1, "The innermost note")];
// Runs from level 1 to 14, which gives 15 notes with the innermost. Each needs the finished id of
// the one before, so they have to be written in this order.
for (let level = 1; level < 15; level++)
  nestedNotes.push(write("stacked", 1, `Level ${level}\n${nestedNotes.slice(-1).map(quote)}`));

const count = (length: number, createPart: (index: number) => string) =>
  Array.from({ length }, (_, index) => createPart(index));

/**
 * The times are in seconds: 253,402,300,800 is the first second of the year 10000, and
 * 8,640,000,000,001 is one second past the last moment that a JavaScript Date can hold. The 300
 * landscapes are one picture under 300 addresses, told apart by "&n=".
 */
export const hostile: NoteSamples[] = [
  { title: "Names without end", notes: fillAll("longName", LONG_NAME) },
  { title: "Words without end", notes: fillAll("longWord", LONG_WORD) },
  { title: "Text that turns around", notes: fillAll("turned", TURNED) },
  { title: "Markup", notes: fillAll("markup", MARKUP) },
  { title: "Script addresses", notes: fillAll("markup", SCRIPT) },
  {
    title: "Too much of everything",
    notes: [
      write("stacked", 1, count(300, (index) => `https://a${index}.example/${index}`).join(" ")),
      write("stacked", 1, count(300, (index) => `${getLandscape("edda")}&n=${index}`).join("\n")),
      write("stacked", 1, "Z\u0351\u0340\u0329\u0489".repeat(2000)),
      write("stacked", 1, "\n".repeat(5000)),
      write("stacked", 1, "[".repeat(200_000)),
      write("stacked", 1, `\`\`\`\n${">".repeat(10_000)}`),
      write("stacked", 1, `${"> ".repeat(90)}Deep inside`),
      write("stacked", 1, count(60, (level) => `${"  ".repeat(level)}- deeper`).join("\n")),
      write("stacked", 1, `| ${"a | ".repeat(200)}\n| ${"--- | ".repeat(200)}\n| ${"b | ".repeat(200)}`),
      ...nestedNotes.slice(-1),
      write("turned", 34235, `nostr:${naddr}`, [["d", "self"]]),
    ],
  },
  {
    title: "Times that never were",
    notes: [0, 253_402_300_800, 8_640_000_000_001, Number.MAX_SAFE_INTEGER].map((created_at) =>
      write("juno", 30023, "Once upon a time", [["published_at", "-1"]], created_at),
    ),
  },
];
