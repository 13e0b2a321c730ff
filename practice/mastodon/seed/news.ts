/*
 * Fills the world with notifications, most of them for oda, together with the boosts, likes, quote
 * and collection that they tell of. createNews runs last in the chain: it first announces the
 * mentions in posts that exist already, then works through the listed events, adds a quote, and
 * ends with the follow requests and a stranger's messages. All steps share one Seeded object and
 * change its world in place, and they count their times back from its nowMs.
 */
import type { Ask } from "../api/ask.ts";
import { showAccount, toDate } from "../entities/account.ts";
import { createCollection, showCollection } from "../entities/collections.ts";
import { showEmoji } from "../entities/emojis.ts";
import { createPost } from "../posting.ts";
import type { Actor, NoticeDetails, NotificationType, Post } from "../types.ts";
import type { World } from "../world.ts";

const HOUR = 3_600_000;

export interface Seeded {
  world: World;
  actors: Map<string, Actor>;
  /** Posts by their names in the seed. */
  posts: Map<string, Post>;
  nowMs: number;
}

/** Something that happened to oda: from whom, how many hours ago, about which post. */
type Event = [type: NotificationType, from: string, hours: number, post?: string, describe?: NoticeDetails];

/**
 * Returns a function rather than the report itself, because the account has to be shown for the
 * world and server of whoever asks. The 33 hours are repeated in the event list and have to be
 * changed in both places.
 */
function describeReport({ actors, nowMs }: Seeded): NoticeDetails {
  return ({ world, server }: Ask) => {
    const target = actors.get("grumble");
    return {
      report: {
        id: "31",
        action_taken: false,
        action_taken_at: null,
        category: "spam",
        comment: "Corrects everybody, then sells them a grammar book.",
        forwarded: false,
        created_at: toDate(nowMs - 33 * HOUR),
        status_ids: [],
        rule_ids: null,
        target_account: target ? showAccount(world, server, target) : null,
      },
    };
  };
}

function describeWarning({ actors, nowMs }: Seeded): NoticeDetails {
  return ({ world, server }: Ask) => {
    const target = actors.get("oda");
    return {
      moderation_warning: {
        id: "1",
        action: "none",
        text: "Please describe your pictures. Thank you!",
        status_ids: [],
        target_account: target ? showAccount(world, server, target) : null,
        appeal: null,
        created_at: toDate(nowMs - 150 * HOUR),
      },
    };
  };
}

/**
 * Needs nothing from the asker, unlike the report and the warning, so the inner function takes no
 * argument. Its 60 hours match the entry in the event list.
 */
const describeSeverance =
  ({ nowMs }: Seeded): NoticeDetails =>
  () => ({
    event: {
      id: "1",
      type: "domain_block",
      purged: false,
      target_name: "sunglasses.example",
      followers_count: 2,
      following_count: 1,
      created_at: toDate(nowMs - 60 * HOUR),
    },
  });

/**
 * Not a plain lookup: each call also creates the collection in the world, so call it once per
 * seeding.
 */
function listEvents(seeded: Seeded): Event[] {
  const { world, actors, nowMs } = seeded;
  const uri = (name: string) => actors.get(name)?.uri ?? "";
  const circle = createCollection(
    world,
    uri("amara"),
    "People of the north pier",
    ["oda", "ilse", "nadia"].map(uri),
  );
  circle.description = "Whom to ask when something creaks.";
  // Shared by the two collection events, which therefore both show the same collection, with its
  // description.
  const describeCollection: NoticeDetails = (ask) => ({ collection: showCollection(ask, circle) });
  const likes = ["ilse", "tomas", "reem", "rosa", "kenji", "mei", "wanda", "elif", "pepe"];
  // The order here is not that of time; each entry carries its own age in hours. The likes of
  // "mirrors" run from ilse at 40 hours down to pepe at 32.
  return [
    ...likes.map((name, index): Event => ["favourite", name, 40 - index, "mirrors"]),
    ["reblog", "ilse", 39.5, "mirrors"],
    ["reblog", "reem", 38.5, "mirrors"],
    ["favourite", "wanda", 12, "dry"],
    ["favourite", "ilse", 11, "dry"],
    ["reblog", "ilse", 10.9, "dry"],
    ["reblog", "amara", 90, "map"],
    ["reblog", "nadia", 89, "map"],
    ["reblog", "hal", 88, "map"],
    ["favourite", "tomas", 101, "map"],
    ["favourite", "tomas", 100.9, "pin"],
    ["follow", "noor", 70],
    ["follow", "elif", 69],
    ["follow", "sam", 68.5],
    ["follow", "pepe", 26],
    ["status", "ilse", 1, "running"],
    ["poll", "nadia", 116, "umbrellas"],
    ["update", "rosa", 187, "snails"],
    ["quoted_update", "amara", 203, "boxtwelve"],
    ["admin.sign_up", "brook", 84],
    ["admin.sign_up", "noor", 83],
    ["admin.report", "greta", 33, undefined, describeReport(seeded)],
    ["moderation_warning", "greta", 150, undefined, describeWarning(seeded)],
    ["severed_relationships", "greta", 60, undefined, describeSeverance(seeded)],
    ["added_to_collection", "amara", 44, undefined, describeCollection],
    ["collection_update", "amara", 21, undefined, describeCollection],
    [
      "emoji_reaction",
      "lukas",
      17,
      "dry",
      () => ({ emoji: ":teapot:", emoji_url: showEmoji(world.getServer("mill"), "teapot").url }),
    ],
    [
      "annual_report",
      "oda",
      19,
      undefined,
      () => ({ annual_report: { year: String(new Date(nowMs).getFullYear()) } }),
    ],
  ];
}

/** People who want to follow oda, and somebody new whose words wait among the requests. */
function createRequests({ world, actors, nowMs }: Seeded): void {
  const oda = actors.get("oda")?.uri ?? "";
  for (const [index, name] of ["edda", "grumble"].entries()) {
    const from = actors.get(name)?.uri ?? "";
    world.changeRelation(from, oda, { requested: true });
    // edda asked 6 hours ago, grumble 36.
    world.notify(oda, from, "follow_request", null, undefined, nowMs - (6 + index * 30) * HOUR);
  }
  // Set after oda's other notices and before fen writes, so of the notices made here only fen's
  // two mentions come with this filter in place.
  world.policies.set(oda, { for_new_accounts: "filter" });
  const fen = actors.get("fen")?.uri ?? "";
  for (const [hours, text] of [
    [3, "Hello! I found your name on an old map."],
    [2, "It was next to a drawing of a whale. Are you related?"],
  ] as const) {
    const post = createPost(world, {
      author: fen,
      text: `@oda@${world.getServer("first").domain} ${text}`,
      createdAtMs: nowMs - hours * HOUR,
      isQuiet: true,
    });
    // Announced by hand, because createMentions has already run by the time these posts are
    // created.
    world.notify(oda, fen, "mention", post, undefined, post.createdAtMs);
  }
}

/** Everybody hears of what names them. */
function createMentions({ world }: Seeded): void {
  // Spreading into a new array lets the sort put the oldest first without touching the order in
  // world.posts.
  const all = [...world.posts.values()].sort((a, b) => a.createdAtMs - b.createdAtMs);
  for (const post of all) {
    for (const uri of post.mentions) {
      world.notify(uri, post.author, "mention", post, undefined, post.createdAtMs);
    }
  }
}

/** News of every kind for oda, and of being named for all. */
export function createNews(seeded: Seeded): void {
  const { world, actors, posts, nowMs } = seeded;
  createMentions(seeded);
  const oda = actors.get("oda")?.uri ?? "";
  for (const [type, from, hours, name, describe] of listEvents(seeded)) {
    // An event without a post name, or with a name that is not in the seed, is still announced,
    // with null as its post.
    const post = name ? (posts.get(name) ?? null) : null;
    const sender = actors.get(from)?.uri ?? "";
    if (type === "favourite") post?.favouritedBy.add(sender);
    // A boost is a post of its own, with empty text, by the sender. The notice below still carries
    // the boosted post, not this new one.
    if (type === "reblog" && post) {
      createPost(world, {
        author: sender,
        text: "",
        boostOf: post.uri,
        createdAtMs: nowMs - hours * HOUR,
        isQuiet: true,
      });
    }
    // Replaces whatever set was stored under "teapot", so the sender ends up as the only one who
    // reacted with it.
    if (type === "emoji_reaction") post?.reactions.set("teapot", new Set([sender]));
    world.notify(oda, sender, type, post, describe, nowMs - hours * HOUR);
  }
  const quote = createPost(world, {
    author: actors.get("elif")?.uri ?? "",
    text: "An archive that is dry is a love letter.",
    quoteOf: posts.get("dry")?.uri ?? null,
    createdAtMs: nowMs - 4 * HOUR,
    isQuiet: true,
  });
  // Here the notice carries the new quoting post, not the quoted one.
  world.notify(oda, quote.author, "quote", quote, undefined, quote.createdAtMs);
  createRequests(seeded);
}
