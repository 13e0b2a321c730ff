import { getLists } from "../api/lists.ts";
import { addScheduled } from "../api/scheduled.ts";
import { getFollowedTags } from "../api/timelines.ts";
import { createCollection, showCollection } from "../entities/collections.ts";
import { getFilters } from "../entities/filters.ts";
import { createPost } from "../posting.ts";
import type { Seeded } from "./news.ts";

const HOUR = 3_600_000;

/** What oda has made and kept: lists, filters, collections, bookmarks, likes, posts for later, people to be spared. */
export function createBelongings({ world, actors, posts, nowMs }: Seeded): void {
  const uri = (name: string) => actors.get(name)?.uri ?? "";
  const oda = uri("oda");
  const findPosts = (...names: string[]) => names.flatMap((name) => posts.get(name)?.uri ?? []);
  getFollowedTags(world, oda).push("harbour", "weather", "moss", "faroles");

  for (const [title, repliesPolicy, isExclusive, members] of [
    ["Harbour", "list", false, ["ilse", "nadia", "ferrytimes", "tidewatch"]],
    ["People who bake", "followed", true, ["jonas"]],
    ["Read slowly", "none", false, ["elif", "hal", "amara", "reem"]],
    ["Nobody yet", "list", false, []],
  ] as const) {
    const id = world.createId();
    getLists(world).push({ id, owner: oda, title, repliesPolicy, isExclusive, members: members.map(uri) });
  }

  for (const [title, action, context, words, endsInHours] of [
    ["Series endings", "warn", ["home", "public", "thread"], ["last episode"], null],
    ["Sunglasses", "hide", ["home", "public", "notifications"], ["sunglasses", "90 % off"], 24 * 20],
    ["Food pictures", "blur", ["home"], ["breakfast"], null],
    ["Last winter's storm", "warn", ["home", "thread"], ["storm Ylva"], -24 * 3],
  ] as const) {
    getFilters(world).push({
      id: world.createId(),
      owner: oda,
      title,
      context: [...context],
      expiresAtMs: endsInHours === null ? null : nowMs + endsInHours * HOUR,
      action,
      keywords: words.map((keyword) => ({ id: world.createId(), keyword, isWhole: false })),
      statuses: [],
    });
  }

  const tide = createCollection(
    world,
    oda,
    "People who know the tide",
    ["ilse", "nadia", "tidewatch", "greta"].map(uri),
  );
  tide.description = "Harbours, steps, gulls, and the weather between them.";
  const { url } = showCollection({ world, server: world.getServer("first") }, tide);
  createPost(world, {
    author: oda,
    text: `If you are new on this coast, start with these four. ${url}`,
    createdAtMs: nowMs - 27 * HOUR,
    farFavourites: 38,
    isQuiet: true,
  });

  world.bookmarks.set(oda, findPosts("rye", "lamps", "horn1", "rules"));
  const liked = findPosts("storm", "opened", "film", "engine", "snails");
  world.favourites.set(oda, liked);
  for (const each of liked) world.posts.get(each)?.favouritedBy.add(oda);
  for (const [hours, text] of [
    [
      18,
      "Map of the week: 1902, with a stain in the shape of the coast. It is more accurate than the coast. #archives",
    ],
    [72, "Old mistake of the month, with an apology of 1926 attached. #archives"],
  ] as const) {
    const draft = { author: oda, text, language: "en", media: [] };
    addScheduled(world, { owner: oda, atMs: nowMs + hours * HOUR, draft, params: { media_ids: [] } });
  }

  world.changeRelation(oda, uri("moss"), { muting: true, muteEndsAtMs: nowMs + 48 * HOUR });
  world.changeRelation(oda, uri("nils"), { blocking: true });
  world.changeRelation(oda, uri("ilse"), {
    notifies: true,
    endorsed: true,
    note: "Coffee, black. Ask about the glove.",
  });
  world.changeRelation(oda, uri("nadia"), { endorsed: true });
  world.changeRelation(oda, uri("bakers"), { showsBoosts: false });
  for (const name of ["moss", "nils"]) world.getServer("first").learnActor(world.getActor(uri(name)));
}
