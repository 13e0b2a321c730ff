/*
 * Builds the samples that respond to other notes: reactions, zaps and reposts, and last the notes
 * that stay covered or have no drawing. Most point at the two notes taken from the word samples,
 * by id or by address, so these must be written before this module runs, which the import ensures.
 * Others point at nothing, to show what is drawn then.
 */
import { EMPTY_TAGS, known } from "./wordSamples.ts";
import { getEmojiTag, getPubkey, INVOICE, type NoteSamples, write } from "./writeSample.ts";

const { vane, article } = known;

/**
 * A zap receipt carries the signed request as JSON in its description, and the comment stands in
 * that request. The given tags go into both, so that they name the same target. With no tags the
 * zap is for the person alone.
 */
const pay = (tags: string[][], comment = "") =>
  write("corvane", 9735, "", [
    ["p", vane.pubkey],
    ["bolt11", INVOICE],
    ["description", JSON.stringify(write("juno", 9734, comment, [["p", vane.pubkey], ...tags]))],
    ...tags,
  ]);

/** Whose notes this page treats as those of somebody muted. */
export const mutedPubkey = getPubkey("gold");

/**
 * An id of 64 times "f" is well formed but belongs to no sample, unlike the empty tags, which hold
 * no id at all. The repost by "kiri" has no text, so its note must be found by id, while the one
 * by "teo" brings its note along as JSON.
 */
export const answers: NoteSamples[] = [
  {
    title: "Reactions",
    notes: [
      write("teo", 7, "+", [["e", vane.id]]),
      write("noor", 7, "🌫️", [["a", `30023:${article.pubkey}:roofs`]]),
      write("edda", 7, ":soup:", [["e", vane.id], getEmojiTag("soup")]),
      write("ottoline", 17, "+", [
        ["i", "https://harbours.example/essays/endings"],
        ["k", "web"],
      ]),
      write("sten", 7, ""),
      write("rafi", 7, "A reaction as long as a letter", [["e", "f".repeat(64)]]),
      write("rafi", 17, "", EMPTY_TAGS),
    ],
  },
  {
    title: "Zaps",
    notes: [
      pay([["e", vane.id]], "For the sundial fund, and for the ladder, which was longer than it looked. ☀️"),
      pay([]),
      write("rafi", 9735, "", EMPTY_TAGS),
    ],
  },
  {
    title: "Reposts",
    notes: [
      write("teo", 6, JSON.stringify(vane), [["e", vane.id]]),
      write("kiri", 16, "", [
        ["e", article.id],
        ["k", "30023"],
      ]),
    ],
  },
  {
    title: "What stays covered, and what can't be drawn",
    notes: [
      write("gold", 1, "Free sats! Free sats!"),
      write("petra", 1, "Not for the faint of heart: my darkroom sink.", [["content-warning", "dishes"]]),
      write("juno", 4, "aGVsbG8=?iv=aGVsbG8="),
      write("juno", 30078, "{}", [["d", "settings"]]),
      write("juno", 65_535, ""),
    ],
  },
];
