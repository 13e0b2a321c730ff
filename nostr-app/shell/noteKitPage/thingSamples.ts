/*
 * Builds samples of events that describe a thing rather than say something: shows, groups,
 * communities, emoji sets, follow packs, and lists and ratings of relays. Nearly everything is in
 * the tags, and the text is mostly empty. Groups tend to start with a well filled sample, go on to
 * one with little more than its "d" tag, and end with empty or senseless tags. The relays come
 * from the configuration, so these samples change with it.
 */
import { config } from "../../services/config.ts";
import { EMPTY_TAGS } from "./wordSamples.ts";
import {
  getEmojiTag,
  getLandscape,
  getPortrait,
  getPubkey,
  MISSING,
  type NoteSamples,
  withoutMark,
  write,
} from "./writeSample.ts";

/**
 * Ready tags that can be spread into a set. The set "tools" takes slice(3, 4), which is the ladder
 * alone.
 */
const EMOJIS = ["kettle", "vane", "boat", "ladder", "soup", "lamp"].map(getEmojiTag);
/**
 * 46 characters 8 times make 368, enough to see how a long description is cut or wrapped.
 */
const LONG_TEXT = "Things that go up, and the soup that follows. ".repeat(8);

/**
 * Where an author has two samples of one kind, their "d" tags must differ: kind, author and "d"
 * together are the address, and two events with the same one count as versions of a single thing.
 * Broken values follow the empty tags, such as "nobody" for a public key, so a reader that skips
 * the empty ones still meets them. The rating "7e9" parses as a number, 7,000,000,000, and so
 * tests the range and not the parsing. If no default relay is configured, the opinions get an
 * empty "d" tag.
 */
export const things: NoteSamples[] = [
  {
    title: "Shows",
    notes: [
      write("amara", 30311, "", [
        ["d", "arrow"],
        ["title", "The arrow goes up, and with it everything that was ever said about it"],
        ["summary", "One arrow, one customs house, eleven gloves.\nLive from the ladder."],
        ["image", getLandscape("amara")],
        ["status", "live"],
        ["t", "ladderclub"],
        ["t", "arrows"],
      ]),
      write("lurdes", 30311, "", [
        ["d", "Uma hora de chuva"],
        ["status", "ended"],
      ]),
      write("lurdes", 30311, "", [
        ["d", "soon"],
        ["title", "Tomorrow, perhaps"],
        ["status", "planned"],
        ["image", MISSING],
      ]),
      write("rafi", 30311, "", EMPTY_TAGS),
    ],
  },
  {
    title: "Groups",
    notes: [
      write("amara", 39000, "", [
        ["d", "soup"],
        ["name", "Soup night"],
        ["about", LONG_TEXT],
        ["picture", getPortrait("greta")],
      ]),
      write("amara", 39000, "", [["d", "x7k2"]]),
      write("rafi", 39000, "", EMPTY_TAGS),
    ],
  },
  {
    title: "Communities",
    notes: [
      write("amara", 34550, "", [
        ["d", "ladder-club"],
        ["name", "Ladder Club"],
        ["description", LONG_TEXT],
        ["image", getPortrait("edda")],
      ]),
      write("amara", 34550, "", [["d", "quiet-people"]]),
      write("rafi", 34550, "", EMPTY_TAGS),
    ],
  },
  {
    title: "Emoji sets",
    notes: [
      write("juno", 30030, "", [["d", "town"], ["title", "The town, small"], ...EMOJIS]),
      write("teo", 30030, "", [["d", "tools"], ...EMOJIS.slice(3, 4)]),
      write("rafi", 30030, "", [...EMPTY_TAGS, ["emoji", "gone", withoutMark(MISSING)]]),
    ],
  },
  {
    title: "Follow packs",
    notes: [
      write("edda", 39089, "", [
        ["d", "up"],
        ["title", "People who are up there"],
        ["description", LONG_TEXT],
        ["image", withoutMark(getLandscape("edda"))],
        ...["edda", "teo", "sanna", "amara"].map((name) => ["p", getPubkey(name)]),
      ]),
      write("juno", 39089, "", [
        ["d", "one"],
        ["p", getPubkey("goat")],
      ]),
      write("rafi", 39089, "", [...EMPTY_TAGS, ["p", "nobody"]]),
    ],
  },
  {
    title: "Favourite relays",
    notes: [
      write(
        "juno",
        10012,
        "",
        config.defaultRelayUrls.map((url) => ["relay", url]),
      ),
      write("edda", 10012, "", [
        ["relay", "wss://nobody-answers-at-this-very-long-address.example/with/a/path"],
      ]),
      write("rafi", 10012, "", EMPTY_TAGS),
    ],
  },
  {
    title: "Opinions about relays",
    notes: [
      write("greta", 31987, "IT WORKS. I DO NOT ASK.", [
        ["d", config.defaultRelayUrls[0] ?? ""],
        ["rating", "0.5"],
      ]),
      write("sten", 31987, "", [
        ["d", config.defaultRelayUrls[0] ?? ""],
        ["rating", "1"],
      ]),
      write("rafi", 31987, "About nothing", EMPTY_TAGS),
      write("trickster", 31987, "Press the relay", [
        ["d", "javascript:alert(1)"],
        ["rating", "7e9"],
      ]),
    ],
  },
];
