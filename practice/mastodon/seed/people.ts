/*
 * Describes the accounts of the practice world as plain data: who they are, where they live and
 * whom they follow. listPeople puts the written-out people first and then turns each night
 * reader's short tuple into a full entry, so oda stays at the front. The readers' notes, follower
 * counts and ages are worked out from their position, so inserting a reader in the middle changes
 * these values for those after it. Reader entries are built anew on each call, while the
 * written-out ones are the same objects every time.
 */
import { READERS } from "./nightThread.ts";

export interface Person {
  /**
   * The key by which the rest of the seed finds a person: talks, news and the follow lists all use
   * it. It has to be unique across the written-out people and the night readers together, and free
   * of spaces, because the follow lists are separated by them. Renaming somebody means changing
   * all those places too.
   */
  name: string;
  /**
   * Free text in any script. It may contain emoji codes between colons, such as :lantern:, and one
   * entry is very long on purpose, as its own words say.
   */
  displayName: string;
  /**
   * A short key, not a domain; news.ts passes keys of this kind to world.getServer to get at the
   * domain or the emojis. Night readers live on "second" or "mill" only.
   */
  server: "first" | "second" | "mill";
  /**
   * May hold line breaks, hashtags and emoji codes. It may also be empty: of the night readers
   * only every third has one, at positions 0, 3, 6, 9 and 12.
   */
  note: string;
  /**
   * Each entry is a label, a value and an optional flag. In this list the flag is set on just the
   * two fields whose value is a web address, and left out on the others.
   */
  fields?: [string, string, boolean?][];
  /**
   * Names separated by single spaces, and an empty string for somebody who follows nobody, as with
   * the two bots. It goes one way only: fen lists oda, but oda does not list fen. To make two
   * people follow each other, write each name in the other's list.
   */
  follows: string;
  /**
   * Holds one value at most, so nobody can be, say, both a bot and locked. Ordinary people leave
   * it out.
   */
  kind?: "bot" | "group" | "locked";
  /**
   * A bare number with no accounts behind it, independent of who lists this person in follows.
   * Night readers get three times their position: birk at 0 has none, lene at 10 has 30.
   */
  farFollowers?: number;
  /**
   * An age rather than a date, so the entries do not go stale as time passes. fen, at 3 days, is
   * the youngest and plays the newcomer in the news. Night readers start at 150 and grow by 60 per
   * position, which makes oriel, at 13, 930 days old.
   */
  daysOld?: number;
  role?: string;
  isMemorial?: boolean;
  isLimited?: boolean;
  sendsEmails?: boolean;
  reviewsQuotes?: boolean;
  /** The account that it has moved to. */
  movedTo?: string;
}

/**
 * Whom oda follows. It has to stand above the list, which reads it while it is being built. fen,
 * grumble, juno, edda and miller are left out, and so are all the night readers. Adding a reader
 * here would break the rule in nightThread.ts that nobody on the first server follows them, and
 * adding fen would make the stranger in the news somebody whom oda knows.
 */
const me =
  "ilse tomas amara kenji reem lukas nadia otto priya sunny ferrytimes bakers mei jonas rosa tidewatch greta sam wanda yusuf hal noor elif brook pepe";

/** The first account is the one that most screens are looked at with. Names of other servers are found without theirs. */
const people: Person[] = [
  {
    name: "oda",
    displayName: "Oda Brekke :lantern:",
    server: "first",
    note: "Keeps the harbour archive and a kettle. Old maps, new moss, bad knots.\n\nShe/her. Writes in English and a little German. #archives #harbour",
    fields: [
      ["Website", "https://brekke.example/maps", true],
      ["Office hours", "Tuesdays until the tide turns"],
      ["Pronouns", "she/her"],
    ],
    follows: me,
    farFollowers: 412,
    daysOld: 2100,
  },
  {
    name: "ilse",
    displayName: "Ilse Maar",
    server: "first",
    note: "Ferry engineer. I fix what the sea breaks. :tram: on land, boots on deck.",
    fields: [["Engine", "Two of them, never both at once"]],
    follows: "oda tomas amara greta ferrytimes jonas kenji otto",
    farFollowers: 2400,
    daysOld: 1500,
  },
  {
    name: "tomas",
    displayName: "Tomás with a remarkably long display name that has to give way somewhere :fern:",
    server: "first",
    note: "Gardener at the old observatory. Ferns, mostly. :fern: :mushroom_red:",
    follows: "oda ilse rosa priya wanda bakers mei",
    farFollowers: 83,
    daysOld: 900,
  },
  {
    name: "amara",
    displayName: "Amara Osei",
    server: "second",
    note: "Reporter on small places with large problems. Tips: bring cake.",
    fields: [["Paper", "https://tidepost.example/amara", true]],
    follows: "oda ilse reem lukas nadia sam hal",
    farFollowers: 18_300,
    daysOld: 2500,
  },
  {
    name: "kenji",
    displayName: "健司 Kenji",
    server: "second",
    note: "益子で器を焼いています。窯を開ける日がいちばん怖い。\n\nPotter. I post the cracks too.",
    follows: "oda mei priya tomas noor",
    farFollowers: 950,
    daysOld: 700,
  },
  {
    name: "reem",
    displayName: "ريم الحسن",
    server: "first",
    note: "مهندسة معمارية. أرسم البيوت القديمة قبل أن تُنسى.\n\nArchitect. Old houses, new stairs.",
    follows: "oda amara kenji noor elif",
    farFollowers: 640,
    daysOld: 420,
  },
  {
    name: "lukas",
    displayName: "Lukas",
    server: "mill",
    note: "Müller in vierter Generation, Erster mit WLAN. Schreibt über Mehl, Wasser und Zahnräder.",
    follows: "oda otto greta amara bakers",
    farFollowers: 51,
    daysOld: 1900,
  },
  {
    name: "nadia",
    displayName: "Nadia ☂️",
    server: "first",
    note: "Weather person for people who hang out laundry.",
    follows: "oda ilse tidewatch ferrytimes",
    farFollowers: 5120,
    daysOld: 610,
  },
  {
    name: "otto",
    displayName: "Otto",
    server: "first",
    note: "Dog. Typed by a human.",
    follows: "oda ilse lukas sunny",
    farFollowers: 7600,
    daysOld: 380,
  },
  {
    name: "priya",
    displayName: "Priya Raman",
    server: "second",
    note: "Botanist. Mosses of walls, roofs and forgotten buckets. Locked because of seminar season.",
    kind: "locked",
    follows: "oda tomas kenji wanda",
    farFollowers: 212,
    daysOld: 1300,
  },
  {
    name: "sunny",
    displayName: "Sunny Duarte",
    server: "second",
    note: "Bakes at night, sleeps at noon.",
    follows: "oda bakers otto jonas",
    farFollowers: 340,
    daysOld: 800,
  },
  {
    name: "ferrytimes",
    displayName: "Ferry times",
    server: "first",
    kind: "bot",
    note: "Departures from the north pier. A small program reads the board aloud.",
    follows: "",
    farFollowers: 1890,
    daysOld: 1000,
  },
  {
    name: "bakers",
    displayName: "Bakers of the coast",
    server: "second",
    kind: "group",
    note: "Write to this group, and everybody who bakes gets it.",
    follows: "sunny jonas",
    farFollowers: 260,
    daysOld: 500,
  },
  {
    name: "mei",
    displayName: "Mei Lindqvist",
    server: "second",
    note: "Paper, scissors, stone quarry.",
    follows: "oda kenji tomas",
    farFollowers: 77,
    daysOld: 333,
  },
  {
    name: "jonas",
    displayName: "Jonas",
    server: "mill",
    note: "Bread, bicycles and other slow-moving things.",
    follows: "oda sunny lukas bakers",
    farFollowers: 120,
    daysOld: 1200,
  },
  {
    name: "rosa",
    displayName: "Rosa Vintila :snail:",
    server: "first",
    note: "Snail census, district four. The count is never final.",
    follows: "oda tomas priya",
    farFollowers: 94,
    daysOld: 250,
  },
  {
    name: "tidewatch",
    displayName: "Tide watch",
    server: "second",
    kind: "bot",
    note: "High and low water, every six hours.",
    follows: "",
    farFollowers: 3020,
    daysOld: 1500,
  },
  {
    name: "greta",
    displayName: "Greta H.",
    server: "first",
    role: "Moderator",
    note: "Moderator here. If something is off, tell me before you tell everybody.",
    follows: "oda ilse nadia hal",
    farFollowers: 402,
    daysOld: 2000,
  },
  {
    name: "sam",
    displayName: "sam",
    server: "second",
    note: "lowercase on purpose",
    follows: "oda amara",
    farFollowers: 15,
    daysOld: 120,
  },
  {
    name: "wanda",
    displayName: "Wanda Kowalczyk",
    server: "first",
    note: "Zielnik, kalosze, kawa.",
    follows: "oda priya tomas",
    farFollowers: 66,
    daysOld: 640,
  },
  {
    name: "yusuf",
    displayName: "Yusuf Demir",
    server: "mill",
    note: "Old radios. New batteries.",
    follows: "oda lukas elif",
    farFollowers: 204,
    daysOld: 980,
  },
  {
    name: "hal",
    displayName: "Hal",
    server: "second",
    note: "Proofreader. Yes, I saw it.",
    follows: "oda amara greta",
    farFollowers: 47,
    daysOld: 410,
  },
  {
    name: "noor",
    displayName: "Noor",
    server: "first",
    note: "Learning everything, finishing some of it.",
    follows: "oda reem kenji",
    farFollowers: 31,
    daysOld: 90,
  },
  {
    name: "elif",
    displayName: "Elif",
    server: "second",
    note: "Translates poems and washing instructions.",
    follows: "oda reem yusuf",
    farFollowers: 530,
    daysOld: 770,
  },
  {
    name: "brook",
    displayName: "Brook",
    server: "first",
    note: "Night trains.",
    follows: "oda ilse",
    farFollowers: 12,
    daysOld: 60,
  },
  {
    name: "pepe",
    displayName: "Pepe Luz",
    server: "second",
    note: "Fotógrafo de faroles.",
    follows: "oda amara",
    farFollowers: 888,
    daysOld: 1400,
  },
  {
    name: "fen",
    displayName: "Fen",
    server: "second",
    note: "New here.",
    follows: "oda",
    farFollowers: 0,
    daysOld: 3,
  },
  {
    name: "grumble",
    displayName: "Grumble",
    server: "second",
    note: "Corrects strangers.",
    follows: "",
    farFollowers: 2,
    daysOld: 20,
  },
  {
    name: "juno",
    displayName: "Juno",
    server: "first",
    note: "Somebody's second account.",
    follows: "ilse nadia",
    farFollowers: 4,
    daysOld: 200,
  },
  {
    name: "edda",
    displayName: "Edda",
    server: "second",
    note: "Signs in on the second server.",
    follows: "amara kenji sunny",
    farFollowers: 9,
    daysOld: 200,
  },
  {
    name: "miller",
    displayName: "The miller",
    server: "mill",
    note: "Signs in on the old server.",
    follows: "lukas jonas yusuf",
    farFollowers: 3,
    daysOld: 200,
  },
];

/** Everybody, with those who only read amara at night. */
export const listPeople = (): Person[] => [
  ...people,
  ...READERS.map(
    ([name, displayName, server], index): Person => ({
      name,
      displayName,
      server,
      note: index % 3 === 0 ? "Mostly reads." : "",
      follows: "amara",
      farFollowers: index * 3,
      daysOld: 150 + index * 60,
    }),
  ),
];

/** Who can sign in where; the password is the name and "-harbour". */
export const SIGN_INS = ["oda", "ilse", "juno", "amara", "edda", "lukas", "miller"];
