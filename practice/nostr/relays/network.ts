import { STRICT_BEHAVIOUR } from "../control.ts";
import { createKey, getPublicKey } from "../signing.ts";
import type { RelayDescription } from "./relay.ts";

/** What a relay that ranks its notes names as its software. */
export const RANKING_SOFTWARE_URL = "https://corvane.example/ranking-relay";

/** The relays that are there from the start, each with a character of its own. */
export const RELAYS = {
  ordinary: {
    name: "harbour",
    title: "Harbour",
    description: "Everybody ties up here sooner or later. Open to all, kept by two people and a kettle.",
    behaviour: STRICT_BEHAVIOUR,
  },
  second: {
    name: "lantern",
    title: "Lantern",
    description: "A small relay that is usually awake. Notes are kept for as long as the disk allows.",
    behaviour: { searches: true },
  },
  third: {
    name: "meadow",
    title: "Meadow",
    description: "Slow news, long articles, no hurry.",
    behaviour: { ...STRICT_BEHAVIOUR, maxEventsPerMinute: 12 },
  },
  /** For one person's own notes. */
  own: {
    name: "allotment",
    title: "Kiri's allotment",
    description: "One bench, one gardener, one relay. Only my own notes grow here.",
    behaviour: {},
  },
  authenticated: {
    name: "gatehouse",
    title: "Gatehouse",
    description: "An inbox for letters. Say who you are, and you get yours and nobody else's.",
    behaviour: { demandsAuth: true },
  },
  searching: {
    name: "library",
    title: "Library",
    description: "Finds what somebody wrote about it, and whispers while doing so.",
    behaviour: { searches: true },
  },
  slow: {
    name: "canal",
    title: "Canal",
    description: "Everything arrives in the end. Please do not run beside the water.",
    behaviour: { delayMs: 900, maxLimit: 30, dropsAfterMs: 40_000 },
  },
  members: {
    name: "ladderclub",
    title: "Ladder Club",
    description:
      "For members: who carries what on Thursday, and where the long ladder is. Ask one of us for a code.",
    behaviour: { admitsMembersOnly: true },
    // Whoever runs it has another key than the relay itself.
    information: { pubkey: getPublicKey(createKey("the keeper of the ladders")) },
  },
  picky: {
    name: "readingroom",
    title: "Reading Room",
    description: "Words only. Reactions, reposts and polls are kindly left at the door.",
    behaviour: { refusedKinds: [6, 7, 16, 17, 1018, 1068], maxSecondsAhead: 900, lostFirstMessages: 1 },
  },
  trending: {
    name: "pulse",
    title: "Pulse",
    description: "What people liked most over the last days, in that order.",
    behaviour: { ranks: true },
    information: { software: RANKING_SOFTWARE_URL },
  },
  japanese: {
    name: "minato",
    title: "みなと",
    description: "日本語のリレーです。のんびりどうぞ。",
    behaviour: {},
    information: { language_tags: ["ja"], relay_countries: ["JP"] },
  },
  portuguese: {
    name: "cais",
    title: "Cais",
    description: "Conversa em português, de preferência perto da água.",
    behaviour: {},
    information: { language_tags: ["pt"], relay_countries: ["PT", "BR"] },
  },
  /** Carries the requests to remote signers and wallets. */
  workshop: {
    name: "workshop",
    title: "Workshop",
    description: "Short messages between tools. Nothing is kept overnight.",
    behaviour: { keepsPassingEvents: true },
  },
} satisfies Record<string, RelayDescription>;
