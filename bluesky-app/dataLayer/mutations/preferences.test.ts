/*
 * Runs the preference operations against the fixture's server and checks that overlapping changes
 * all survive, that quick taps are merged, and that a refused write leaves nothing behind. Each
 * test gets its own setup, in which `pinned` reads what the server has saved and `tabs` what the
 * client shows as home tabs. The two may differ on purpose, because a pin whose feed isn't loaded
 * has no tab.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { FeedGeneratorView, PinnedItem, PreferenceRecord } from "../../core/wire.ts";
import { Preferences } from "../preferences.ts";
import { settle } from "../requests/fixture.ts";
import { setUpMutations } from "./fixture.ts";
import { createPreferenceMutations } from "./preferences.ts";

const TIMELINE: PinnedItem = { type: "timeline", data: { uri: "following", displayName: "Following" } };
const feedUri = (name: string) => `at://did:plc:f/app.bsky.feed.generator/${name}`;
/**
 * Only the two fields that these tests need are filled in, hence the cast.
 */
const generator = (name: string) => ({ uri: feedUri(name), displayName: name }) as FeedGeneratorView;
const tab = (name: string): PinnedItem => ({ type: "feed", data: generator(name) });

/** Saved feeds: the timeline and the named ones, all pinned. */
function savedFeeds(...names: string[]): PreferenceRecord[] {
  // The short name serves as the id, while the value is the full feed URI that pinning and
  // unpinning work with.
  const items = names.map((name) => ({ id: name, type: "feed", value: feedUri(name), pinned: true }));
  const timeline = { id: "0", type: "timeline", value: "following", pinned: true };
  return [{ $type: "app.bsky.actor.defs#savedFeedsPrefV2", items: [timeline, ...items] }];
}

function setUp(preferences: PreferenceRecord[] = savedFeeds("a", "b")) {
  const setup = setUpMutations({ preferences });
  // Parses the server's records again on every call, so it shows the writes that have arrived by
  // then.
  const pinned = () =>
    new Preferences(setup.server.preferences, []).getPinnedFeeds().map(({ value }) => value);
  // Stays undefined until a test calls setPinnedItems, which stands for the tabs having been
  // loaded.
  const tabs = () => setup.dataStore.$pinnedItems.get()?.map((item) => item.data.uri);
  return { ...setup, pinned, tabs, operations: createPreferenceMutations(setup) };
}

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("changing preferences", () => {
  it("keeps both of two changes made at the same time", async () => {
    const { operations, pinned, server, countPatches } = setUp();
    // Started together, so each change is asked for before the others are saved. If one were built
    // on an outdated copy, it would wipe out another.
    await Promise.all([
      operations.addMutedWord({ value: "spoiler", targets: ["content"] }),
      operations.pinFeed(feedUri("c")),
      operations.addRecentSearch("cats"),
    ]);
    const written = new Preferences(server.preferences, []);
    expect(written.getMutedWords()).toMatchObject([{ value: "spoiler" }]);
    expect(written.getRecentSearches()).toMatchObject([{ q: "cats" }]);
    expect(pinned()).toEqual(["following", ...["a", "b", "c"].map(feedUri)]);
    expect(countPatches()).toBe(0);
  });

  it("asks once for the first and once for the last of many taps", async () => {
    const { operations, pinned, api, patchStore, preferencesProvider } = setUp();
    const write = vi.spyOn(api, "updatePreferences");
    const loaded = await preferencesProvider.requirePreferences();
    // Even taps pin and odd ones unpin; the last is tap 19, so the feed must end up unpinned.
    const taps = Array.from({ length: 20 }, (_, tap) =>
      tap % 2 ? operations.unpinFeed(feedUri("c")) : operations.pinFeed(feedUri("c")),
    );
    const mute = operations.addMutedWord({ value: "spoiler", targets: ["content"] });
    // Nothing has been awaited since the taps, so this is the view from the patches alone, and it
    // already follows the last tap.
    expect(patchStore.applyPreferencePatches(loaded).isFeedPinned(feedUri("c"))).toBe(false);
    await Promise.all([...taps, mute]);
    expect(pinned()).not.toContain(feedUri("c"));
    // The 20 taps share one subject and need two writes, the first and the last. The muted word is
    // a separate change and adds the third.
    expect(write).toHaveBeenCalledTimes(3);
  });

  it("leaves no patch behind when the server refuses", async () => {
    const { operations, api, countPatches, patchStore, preferencesProvider } = setUp([]);
    // Replaces the method on the very object that the operations already hold.
    Object.assign(api, { updatePreferences: () => Promise.reject(new Error("refused")) });
    // Left pending, so the patched preferences can be looked at before the refusal arrives.
    const setting = operations.updateLabelerSetting({ labelerDid: null, label: "porn", visibility: "warn" });
    const shown = patchStore.applyPreferencePatches(await preferencesProvider.requirePreferences());
    expect(shown.getContentLabelPref({ label: "porn" })?.visibility).toBe("warn");
    await expect(setting).rejects.toThrow("refused");
    expect(console.error).toHaveBeenCalledOnce();
    expect(countPatches()).toBe(0);
  });
});

describe("home tabs", () => {
  it("follow what is pinned elsewhere in the client, once they are loaded", async () => {
    const { operations, dataStore, tabs } = setUp();
    await operations.pinFeed(feedUri("c"));
    // The pin is saved, but tabs that were never loaded must not be created by it.
    expect(tabs()).toBeUndefined();
    dataStore.setPinnedItems([TIMELINE, tab("a"), tab("b")]);
    dataStore.$selectedFeedUri.set(feedUri("a"));
    // A tab needs the feed's own data. Without this entry "d" would be pinned but not shown.
    dataStore.$feedGenerators.set(feedUri("d"), generator("d"));
    await operations.pinFeed(feedUri("d"));
    // "c" is pinned as well, from the first step, but its generator was never stored and so it
    // gets no tab.
    expect(tabs()).toEqual(["following", ...["a", "b", "d"].map(feedUri)]);
    await operations.unpinFeed(feedUri("a"));
    expect(tabs()).toEqual(["following", ...["b", "d"].map(feedUri)]);
    // The selected feed has just lost its tab, so the selection falls back to the timeline.
    expect(dataStore.$selectedFeedUri.get()).toBe("following");
  });

  it("have no second timeline for a kind of pin that only another client knows", async () => {
    const [saved] = savedFeeds("a") as Extract<PreferenceRecord, { items: unknown }>[];
    // A pin of a type that is neither feed, list nor timeline. Treating the rest as a timeline
    // would show "following" twice.
    const unknown = { id: "9", type: "trending", value: "trending", pinned: true };
    const { operations, dataStore, tabs } = setUp([
      { ...saved, items: [...(saved?.items ?? []), unknown] } as PreferenceRecord,
    ]);
    dataStore.setPinnedItems([TIMELINE, tab("a")]);
    await operations.unpinFeed(feedUri("a"));
    expect(tabs()).toEqual(["following"]);
  });

  it("are reordered without unpinning one that failed to load", async () => {
    const { operations, dataStore, pinned, tabs } = setUp(savedFeeds("a", "b", "broken"));
    // "broken" is pinned on the server but gets no tab, as when its feed couldn't be loaded.
    dataStore.setPinnedItems([TIMELINE, tab("a"), tab("b")]);
    await operations.setPinnedItems([feedUri("b"), "following"]);
    // "a" was shown and left out on purpose.
    expect(pinned()).toEqual([feedUri("b"), "following", feedUri("broken")]);
    expect(tabs()).toEqual([feedUri("b"), "following"]);
    // As on another device, while the feeds are being arranged here.
    await operations.unpinFeed(feedUri("b"));
    // The "b" asked for here is no longer pinned and must not come back, while "broken", which the
    // user never saw, keeps its pin at the end.
    await operations.setPinnedItems(["following", feedUri("b")]);
    expect(pinned()).toEqual(["following", feedUri("broken")]);
  });
});

it("shows the same before and after a patch goes", async () => {
  const { operations, watchRemovals, patchStore, preferencesProvider } = setUp();
  // The callback below gives pins only once the preferences are loaded.
  await preferencesProvider.requirePreferences();
  const removals = watchRemovals(() => {
    const confirmed = preferencesProvider.$preferences.get();
    return (
      confirmed &&
      patchStore
        .applyPreferencePatches(confirmed)
        .getPinnedFeeds()
        .map(({ value }) => value)
    );
  });
  await operations.unpinFeed(feedUri("a"));
  await settle();
  // One patch was removed, and the pins look alike on both sides of that moment: the saved
  // preferences had the change before the patch went.
  expect(removals).toEqual([{ before: ["following", feedUri("b")], after: ["following", feedUri("b")] }]);
});
