/*
 * Builds the samples that consist mainly of text: short notes, comments, articles, highlights and
 * polls. It also makes the two notes that other samples answer to, and the list of empty tags that
 * the broken samples share. Those two are written first, since the rest needs their ids and
 * authors. As each written note is dated a little earlier than the one before, the order of the
 * calls is also the order in time.
 */
import {
  BELLS,
  describeMedia,
  FILM,
  getEmojiTag,
  getLandscape,
  getPortrait,
  getPubkey,
  INVOICE,
  inMinutes,
  MISSING,
  mention,
  type NoteSamples,
  quote,
  write,
} from "./writeSample.ts";

/** Tags without what they are for. */
export const EMPTY_TAGS = [
  "a",
  "e",
  "p",
  "r",
  "i",
  "d",
  "t",
  "title",
  "image",
  "imeta",
  "emoji",
  "relay",
  "option",
].flatMap((name) => [[name], [name, ""], [name, "::"]]);

/**
 * The text and the tags belong together: ":vane:" becomes a picture only through the emoji tag,
 * and the "p" and "t" tags repeat the two people and the hashtag that the text names. Other
 * samples refer to this note by id, and changing anything in it changes the id, so they must take
 * it from here and not copy it.
 */
const vane = write(
  "edda",
  1,
  `The old school's weathervane turns again after sixty-one years. It points at the bakery. Everyone agrees this is correct. :vane:\n\nLadder by ${mention("teo")}, soup by ${mention("juno")}. #rooflines`,
  [getEmojiTag("vane"), ["p", getPubkey("teo")], ["p", getPubkey("juno")], ["t", "rooflines"]],
);
/**
 * Starts with an empty line so that the table is a block of its own and not part of the paragraph
 * before it. It is used in the article and in a short note, which shows the same Markdown in both
 * kinds.
 */
const STRIP = `\n\n| Fold | Mood |\n| --- | --- |\n| first | hopeful |\n| ninth | nautical |\n\n\`\`\`\nmap.fold({ patience: 3 })\n\`\`\``;

/**
 * Comments, highlights and reactions point here with an address that ends in ":roofs", so the "d"
 * tag has to keep that value. The summary has a line break and the last "t" tag is very long, to
 * try the narrow places of a card. The text ends with a quote of the note above, which must exist
 * by then.
 */
const article = write(
  "sanna",
  30023,
  `People have always gone up to look at something and stayed to look at something else.\n\n## The sweeps\n\nThe chimney sweeps came first. They had a reason, which is the best way to get onto a roof, and a *brush*, which is the second best.\n\n> Nobody stays for the first sunset. They stay for the **second** one.\n\n1. It is longer on the way down.\n2. Greet the plank.\n${STRIP}\n\n![Roofs at noon](${getLandscape("sanna")})\n\nMore on [the ladders](https://ladderclub.example/thursday), and on ${quote(vane)}`,
  [
    ["d", "roofs"],
    ["title", "A short history of standing on roofs"],
    ["summary", "Chimney sweeps, astronomers, one goat.\nAnd why most of them stayed for the second sunset."],
    ["image", getLandscape("edda")],
    ["t", "rooflines"],
    ["t", "craft"],
    ["t", "the-history-of-everything-that-was-ever-seen-from-above"],
  ],
);
/**
 * Has only a "d" tag, so title, summary and picture are all absent rather than empty.
 */
const bareArticle = write("wilma", 30023, "It was folded wrongly.", [["d", "a-map"]]);
/**
 * Has 39 tags and no content: 13 names, each once alone, once with an empty value and once with
 * "::", which splits like an address into three empty parts.
 */
const emptyArticle = write("dag", 30023, "", EMPTY_TAGS);
/**
 * One list for two groups, so that the same events can be compared as cards and as full pages.
 */
const articles = [article, bareArticle, emptyArticle];

/**
 * The first poll is open for 23 hours and 20 minutes after the module loads, and the second ended
 * an hour before. The last one ends at 99999999999999 seconds, beyond what a JavaScript Date can
 * hold, and uses the option id "a" twice, so ids can't be relied on to be unique. The note with
 * "root" in its "e" tag is a reply, and it quotes the same note in its text. The comment on the
 * article names it with capital tags as the root of the thread and with small ones as the direct
 * parent, which here are the same.
 */
export const words: NoteSamples[] = [
  {
    title: "Texts",
    notes: [
      vane,
      write("juno", 1, `Read this twice before you climb anything:\n${quote(vane)}\n\nAnd then ask.`, [
        ["e", vane.id, "", "root"],
        ["client", "Corvane"],
        ["-"],
      ]),
      write("pavo", 1, `Tips for the kettle: ${INVOICE}\n\nRelays that I keep: wss://harbour.example`),
      write("wilma", 1, `# How to fold a map\n\n1. Open it.\n2. Regret it.${STRIP}`),
      write("yusuf", 1, "لا توجد ساعة معطلة، توجد ساعة تنتظر.\nThe second line is for Marlow."),
      write("greta", 1, "☕🐐"),
      write("zeno", 1, "Hm."),
      write("rafi", 1, "", EMPTY_TAGS),
      write("rafi", 1, "Half of it is missing", EMPTY_TAGS),
    ],
  },
  {
    title: "Texts with media and links",
    notes: [
      write("petra", 1, `Mill Street, after.\n${getLandscape("juno")}`),
      write(
        "hikaru",
        1,
        [
          "霧の朝。",
          ...["edda", "teo", "kiri", "sanna", "marlow"].map(getPortrait),
          "光が迷子になりました。",
        ].join("\n"),
      ),
      write("luc", 1, `hold on\n${FILM}\nand listen\n${BELLS}`, [describeMedia(FILM, "dim 320x180")]),
      write(
        "ottoline",
        1,
        "Returned with sand in every chapter but the third. https://library.example/last-lamp",
      ),
      write("marlow", 1, "Sung by the wires: https://www.youtube.com/watch?v=wires440hz0"),
      write("dag", 1, "My porridge, elsewhere: https://x.com/porridgenews/status/1790000000000000042"),
      write("teo", 1, `The picture has gone.\n${MISSING}`),
      write("lena", 1, "Nobody knows this page: https://nowhere.example/a/b?c=d"),
    ],
  },
  {
    title: "Comments",
    notes: [
      write("dag", 1111, "I have always said that roofs are the floors of the sky.", [
        ["A", `30023:${article.pubkey}:roofs`],
        ["K", "30023"],
        ["a", `30023:${article.pubkey}:roofs`],
        ["e", article.id],
        ["k", "30023"],
      ]),
      write("hal", 1111, "It loses something in every language, and gains a comma.", [
        ["I", "https://harbours.example/essays/endings"],
        ["K", "web"],
        ["i", "https://harbours.example/essays/endings"],
        ["k", "web"],
      ]),
      write("sten", 1111, "Yes."),
      write("rafi", 1111, "To nobody", EMPTY_TAGS),
    ],
  },
  { title: "Articles", notes: articles },
  { title: "Articles on their own page", notes: articles, areFull: true },
  {
    title: "Highlights",
    notes: [
      write("ottoline", 9802, "Nobody stays for the first sunset. They stay for the second one.", [
        ["a", `30023:${article.pubkey}:roofs`],
        ["comment", "Read this one aloud on the stairs. :lamp:"],
        getEmojiTag("lamp"),
      ]),
      write("noor", 9802, "Everyone agrees this is correct.", [["e", vane.id]]),
      write("wilma", 9802, "A harbour is a sentence that ends in water.", [
        ["r", "https://harbours.example/essays/endings", "source"],
      ]),
      write("sten", 9802, "Yes."),
      write("rafi", 9802, "", EMPTY_TAGS),
      write("rafi", 9802, "From nowhere", [["e", "f".repeat(64)]]),
    ],
  },
  {
    title: "Polls",
    notes: [
      write("kiri", 1068, "One bench, one allotment, three opinions. Where does it go?", [
        ["option", "sun", "Facing the sun"],
        [
          "option",
          "gate",
          "Facing the gate, which has been open since the storm and is not expected to close",
        ],
        ["option", "kettle", "Facing the kettle"],
        ["polltype", "multiplechoice"],
        ["endsAt", inMinutes(1400)],
      ]),
      write("juno", 1068, "Should the bell ring at noon?", [
        ["option", "a", "Yes"],
        ["option", "b", "It is already noon somewhere"],
        ["endsAt", inMinutes(-60)],
      ]),
      write("dag", 1068, "", [["option", "a", "I am Dag"]]),
      write("rafi", 1068, "Nothing to choose", EMPTY_TAGS),
      write("rafi", 1068, "Twice the same, and an end without a date", [
        ["option", "a", "First"],
        ["option", "a", "Second"],
        ["endsAt", "99999999999999"],
      ]),
    ],
  },
];

/** What others answer to. */
export const known = { vane, article };
