/*
 * Builds the samples for pictures, films and voices. Each medium is described by an "imeta" tag
 * with its address and, where given, its size, blurhash or duration, and the samples leave out
 * more and more of these. The four film groups come from one function, so that the same films can
 * be compared across kinds.
 */
import { EMPTY_TAGS, known } from "./wordSamples.ts";
import {
  BELLS,
  describeMedia,
  FILM,
  getLandscape,
  getPortrait,
  MISSING,
  type NoteSamples,
  write,
} from "./writeSample.ts";

const WIDE = "dim 1500x500";
const SQUARE = "dim 400x400";
const HASH = "blurhash LEHV6nWB2yk8pyo0adR*.7kCMdnj";
/**
 * The fullest description of the film. The second sample in createFilms gives the address alone,
 * so size and duration are unknown there.
 */
const film = describeMedia(FILM, "dim 320x180", "duration 4");

/**
 * The kind is part of the "d" tag, as in "boat-21" and "boat-34235". The last sample has a file
 * that isn't there and a size of no width and absurd height, so a box can't be reserved by
 * dividing the two.
 */
const createFilms = (kind: number) => [
  write("teo", kind, "How boat nine learned to swim.", [
    ["d", `boat-${kind}`],
    ["title", "Boat nine, first water"],
    film,
    ["t", "boats"],
    ["t", "harbour"],
  ]),
  write("goat", kind, "", [["d", `jump-${kind}`], describeMedia(FILM)]),
  write("rafi", kind, "Half of it is missing", EMPTY_TAGS),
  write("petra", kind, "It has gone", [describeMedia(MISSING.replace("jpg", "mp4"), "dim 0x99999999")]),
];

/**
 * A voice note has the address of its sound as its text, and the tag only adds the duration. The
 * one by "trickster" has a script address in that place. The picture with "dim 3x90000" claims a
 * shape that would fill the page many times over if it were taken at its word.
 */
export const media: NoteSamples[] = [
  {
    title: "Pictures",
    notes: [
      write("petra", 20, "It stopped raining exactly when I left. #film", [
        ["title", "Mill Street, after"],
        describeMedia(getLandscape("edda"), WIDE, HASH),
        describeMedia(getPortrait("marlow"), SQUARE, HASH),
        describeMedia(getPortrait("kiri"), SQUARE, HASH),
      ]),
      write("ivo", 20, "", [describeMedia(getPortrait("ivo"))]),
      write("wilma", 20, "It has gone", [describeMedia(MISSING, "dim 3x90000")]),
      write("rafi", 20, "", EMPTY_TAGS),
    ],
  },
  { title: "Films", notes: createFilms(21) },
  { title: "Short films", notes: createFilms(22) },
  { title: "Films that can be changed", notes: createFilms(34235) },
  { title: "Short films that can be changed", notes: createFilms(34236) },
  {
    title: "Voices",
    notes: [
      write("marlow", 1222, BELLS, [describeMedia(BELLS, "duration 3")]),
      write("lurdes", 1244, BELLS, [
        ["e", known.vane.id],
        ["k", "1"],
      ]),
      write("petra", 1222, MISSING.replace("jpg", "mp3")),
      write("trickster", 1222, "javascript:alert(1)"),
      write("rafi", 1244, "", EMPTY_TAGS),
    ],
  },
];
