/*
 * Exercises the emoji service, the catalogue of native emoji and the store of recent ones, with
 * real emoji data but fake fetches and in-memory storage. The service tests sign lists and sets as
 * one person, pass them through a service from createTestService, and read the outcome from
 * emojiCollectionsAtom. That atom lives in jotai's default store, so what one test publishes is
 * still there when the next begins, while each service starts with an empty map of its own. The
 * search tests share one catalogue built at module level.
 */
import data from "emoji-picker-element-data/en/emojibase/data.json";
import spanish from "emoji-picker-element-data/es/cldr/data.json";
import hindi from "emoji-picker-element-data/hi/cldr/data.json";
import japanese from "emoji-picker-element-data/ja/cldr/data.json";
import { getDefaultStore } from "jotai";
import type { NostrEvent } from "nostr-tools/core";
import { afterEach, expect, test, vi } from "vitest";
import { createPerson } from "../client/testClient.ts";
import type { EmojiInfo } from "../events/emojis.ts";
import { givePageItsTurn } from "../util/givePageItsTurn.ts";
import { findNewestDrawn } from "./drawnEmojis.ts";
import { createEmojiCatalog, searchCatalog } from "./emojiCatalog.ts";
import { emojiCollectionsAtom } from "./emojiCollectionsAtom.ts";
import { createEmojiService } from "./emojiService.ts";
import { createRecentEmojiStore } from "./recentEmojiStore.ts";

const person = createPerson();
const createEmoji = (shortcode: string): EmojiInfo => ({
  shortcode,
  url: `https://m.example/${shortcode}.png`,
});
const toTag = ({ shortcode, url }: EmojiInfo) => ["emoji", shortcode, url];
const createSet = (d: string, ...names: string[]) =>
  person.sign({ kind: 30030, tags: [["d", d], ["title", d], ...names.map(createEmoji).map(toTag)] });
const createList = (names: string[], sets: string[]) =>
  person.sign({
    kind: 10030,
    tags: [...names.map(createEmoji).map(toTag), ...sets.map((d) => ["a", `30030:${person.pubkey}:${d}`])],
  });

// The first test fakes the clock and does not restore it itself; left so, timers that later tests
// wait for would not fire.
afterEach(() => vi.useRealTimers());

/** Sets by their `d` value. As with relays, silence is a failure only for who wants to be certain. */
function createTestService(sets: Record<string, () => Promise<NostrEvent | null>>) {
  // Handed out by reference, so a test can push entries after the service exists.
  const recent: (string | EmojiInfo)[] = [];
  const service = createEmojiService({
    async fetchEmojiSetEvents([coordinate = ""], _, isCertain = false) {
      // The `d` value is the third part of "30030:pubkey:d". A set that is not in `sets` ends as
      // null, which reads as "not found" and not as a failure.
      const asking = sets[coordinate.split(":")[2] ?? ""]?.();
      return [(await (isCertain ? asking : asking?.catch(() => null))) ?? null];
    },
    recent: { getRecent: () => recent },
  });
  return { service, recent };
}
/**
 * The list's own emoji come first, even when there are none, then one array for each pack.
 */
const getNames = () => {
  const { standalone, packs } = getDefaultStore().get(emojiCollectionsAtom);
  return [standalone, ...packs.map(({ emojis }) => emojis)].map((emojis) =>
    emojis.map((each) => each.shortcode),
  );
};

test("sets stand in the list's order, and one that fails takes no other with it and is asked for again", async () => {
  vi.useFakeTimers();
  const fetchSlow = vi.fn(async () => createSet("slow", "snail"));
  const fetchLost = vi.fn<() => Promise<NostrEvent>>().mockRejectedValue(new Error("No relay answered"));
  const { service } = createTestService({
    lost: fetchLost,
    // Answers 500 ms after being asked, long after `quick`, so that order of arrival and order in
    // the list differ.
    slow: () => new Promise((resolve) => setTimeout(() => resolve(fetchSlow()), 500)),
    quick: async () => createSet("quick", "hare"),
    empty: async () => createSet("empty"),
  });
  // Not awaited, because the slow set needs the fake clock to move. The list's own emoji are
  // published before init first waits, so the next line sees them already.
  service.init(createList(["wave"], ["lost", "slow", "empty", "quick"]));
  expect(getNames()).toEqual([["wave"]]);
  await vi.advanceTimersByTimeAsync(600);
  // `lost` gave null and is left out for now; `empty` was found, but a set without emoji makes no
  // pack.
  expect(getNames()).toEqual([["wave"], ["snail"], ["hare"]]);
  // The service waits 30 s before it asks again. This round wants certainty, so the rejection gets
  // through and leads to yet another round.
  await vi.advanceTimersByTimeAsync(31_000);
  fetchLost.mockResolvedValue(createSet("lost", "key"));
  await vi.advanceTimersByTimeAsync(31_000);
  expect(getNames()).toEqual([["wave"], ["key"], ["snail"], ["hare"]]);
  // Once each set has been answered in a certain round, nothing more is scheduled, so the count
  // must stand still for longer than two waits.
  const count = fetchLost.mock.calls.length;
  await vi.advanceTimersByTimeAsync(61_000);
  expect(fetchLost).toHaveBeenCalledTimes(count);
});

test("while another list loads, what is being written keeps its emoji, and the newest list wins", async () => {
  let answer = (_: NostrEvent) => {};
  const { service } = createTestService({
    first: async () => createSet("first", "hare"),
    late: () =>
      new Promise((resolve) => {
        // Keeps the request for the late set open until the test calls `answer`.
        answer = resolve;
      }),
  });
  await service.init(createList([], ["first"]));
  // The id is made from shortcode and URL alone, so this emoji without a set address has the same
  // id as the one in the set.
  const id = service.getEmojiId(createEmoji("hare"));
  const loading = service.init(createList([], ["late"]));
  expect(service.getEmojiById(id)?.shortcode).toBe("hare");
  // As an editor does for what it holds.
  service.registerExternalEmoji(createEmoji("hare"));
  // Publishing this list replaces the service's map, so from here on "hare" is known only through
  // its registration above.
  await service.init(createList(["wave"], []));
  // The older load gets its set only now. Its run has been overtaken, so its init returns without
  // publishing.
  answer(createSet("late", "snail"));
  await loading;
  expect(getNames()).toEqual([["wave"]]);
  expect(service.getEmojiById(id)?.shortcode).toBe("hare");

  // No list at all counts as an empty one and clears what was there.
  await service.init(null);
  expect(getNames()).toEqual([[]]);
});

test("whoever comes next is offered no emoji of another account, and none from its sets", async () => {
  const { service, recent } = createTestService({ mine: async () => createSet("mine", "hare", "wave") });
  const setAddress = `30030:${person.pubkey}:mine`;
  recent.push("🫡", { ...createEmoji("hare"), setAddress }, { ...createEmoji("wave"), setAddress });
  await service.init(createList([], ["mine"]));
  expect(service.getRecentEmojis()).toEqual(recent);
  await service.init(createList(["wave"], []));
  // "hare" is in neither the new list nor a set of it, so it drops out. "wave" is taken from the
  // current map, hence without the old set address. Characters pass unchecked.
  expect(service.getRecentEmojis()).toEqual(["🫡", createEmoji("wave")]);
});

test("one's own emoji are found by any part of their name, and those used most come first", async () => {
  const { service, recent } = createTestService({});
  await service.init(createList(["big_wave", "wave", "Soup"], []));
  const find = async (query: string) => (await service.searchEmojis(query)).map(({ shortcode }) => shortcode);
  // Both names contain "wav", but "wave" begins with it and so overtakes "big_wave", which stands
  // earlier in the list.
  expect(await find(" WAV ")).toEqual(["wave", "big_wave"]);
  expect(await find("wave big")).toEqual(["big_wave"]);
  recent.push("🫡", createEmoji("Soup"), createEmoji("gone"));
  // Recent ones lead if the user still has them, which leaves out "gone"; characters are skipped,
  // and the rest follow in the list's order.
  expect(await find("")).toEqual(["Soup", "big_wave", "wave"]);
});

const catalog = await createEmojiCatalog(data);

test("a press in the page needn't wait for all emoji", async () => {
  const order: string[] = [];
  const making = createEmojiCatalog(data).then(() => order.push("all emoji"));
  // If the catalogue were built in one stretch, it would be finished before the first of these
  // turns came.
  for (let press = 0; press < 3; press++) await givePageItsTurn();
  order.push("three presses");
  await making;
  expect(order).toEqual(["three presses", "all emoji"]);
});

test.each([
  ["all", [], Number.POSITIVE_INFINITY],
  ["those of 14", ["\u{1FAE8}", "🙂‍↔️"], 14],
  ["none in colour", ["😀", "🥲"], Number.POSITIVE_INFINITY],
])("the device draws %s", async (_, missing: string[], newest) => {
  expect(findNewestDrawn((char) => !missing.includes(char))).toBe(newest);
  const offered = (await createEmojiCatalog(data, newest)).flat.map(({ char }) => char);
  expect(offered).toContain("🫠");
  // Only the limit of 14 shuts this one out; the melting face above belongs to version 14 itself
  // and stays.
  expect(offered.includes("🙂‍↔️")).toBe(newest > 14);
});

test.each([
  ["wave", "👋"],
  ["flag: jap", "🇯🇵"],
  ["thumbs up", "👍️"],
  ["🫡", "🫡"],
  ["no such thing", undefined],
])("%s finds %s", (query, char) => {
  const found = searchCatalog(catalog, query, 80);
  // The variation selector is removed on both sides, since the catalogue drops it from some
  // characters and keeps it in others.
  if (char)
    expect(found.map((emoji) => emoji.char.replace("\uFE0F", ""))).toContain(char.replace("\uFE0F", ""));
  else expect(found).toEqual([]);
  expect(found.length).toBeLessThanOrEqual(80);
});

// The accent of "corazón" may be left out and "roj" is only a beginning. Marks in Hindi must
// survive the splitting, and the Japanese character may stand anywhere in a word.
test.each([
  ["corazon roj", spanish, "❤️"],
  ["चेहरा", hindi, "😫"],
  ["笑", japanese, "😀"],
])("%s finds its emoji in the data of that language", async (query, names, char) => {
  const found = searchCatalog(await createEmojiCatalog(names), query, 300);
  expect(found.map((emoji) => emoji.char)).toContain(char);
  // Staying below the limit shows that the query narrows the choice and is not merely cut off.
  expect(found.length).toBeLessThan(300);
});

test("an emoji is written as keyboards write it, and has its five skin tones", () => {
  const chars = catalog.flat.map(({ char }) => char);
  // A picture by itself, and one that would be a letter without the mark.
  expect(chars).toEqual(expect.arrayContaining(["⚡", "❤️"]));
  expect(catalog.flat.find(({ label }) => label === "waving hand")?.skins).toEqual([
    "👋🏻",
    "👋🏼",
    "👋🏽",
    "👋🏾",
    "👋🏿",
  ]);
  // Two people of one tone, though mixed ones come first.
  expect(catalog.flat.find(({ label }) => label === "people holding hands")?.skins?.[2]).toBe("🧑🏽‍🤝‍🧑🏽");
});

test("what is used most stays in a full list, and a broken picture leaves it", () => {
  // A stored tone outside 0 to 5 must be read as 0.
  const values = new Map([["emoji-skin-tone", "7"]]);
  const device = {
    read: (key: string) => values.get(key) ?? null,
    write: (key: string, value: string) => void values.set(key, value),
  };
  // Two stores on one device act as two tabs; each reads the storage anew, so their counts add up.
  const [store, otherTab] = [createRecentEmojiStore(device), createRecentEmojiStore(device)];
  expect(store.getSkinTone()).toBe(0);
  const names = Array.from({ length: 30 }, (_, index) => `e${index}`);
  for (const name of names) store.add(createEmoji(name));
  // The thirty names now have two uses each and "new" has one. Of 31 entries the least used is
  // cut, and that is the newcomer.
  for (const name of [...names, "new"]) otherTab.add(createEmoji(name));
  expect(store.getRecent()).toHaveLength(30);
  expect(store.getRecent()).not.toContainEqual(createEmoji("new"));
  const listener = vi.fn();
  store.subscribe(listener);
  store.markBroken(createEmoji("e7").url);
  expect(store.getRecent()).toHaveLength(29);
  expect(listener).toHaveBeenCalledOnce();
});
