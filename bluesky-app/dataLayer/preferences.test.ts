/*
 * Exercises the `Preferences` value through its public methods, with raw records and labeler views
 * built by the small factories below. A typical case constructs a value from stored records,
 * chains mutators, which return new values, and reads the result back through getters or straight
 * from `obj` and `labelerDefs`. The cases go through saved feeds, label decisions, recent
 * searches, profiles and GIFs, and plugin records. Only the block on recent use runs on fake
 * timers, since it compares the time stamped on a search.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { growsQuadratically } from "../../tools/growth.ts";
import { BSKY_LABELER_DID, LOGGED_OUT_FEED_URI } from "../core/config.ts";
import type {
  GifObject,
  Label,
  LabelDefinition,
  LabelerView,
  PostView,
  PreferenceRecord,
} from "../core/wire.ts";
import { Preferences } from "./preferences.ts";

/**
 * Both the creator of `labeler()` and the default source of `label()`, so labels find their
 * definitions unless a case names another source.
 */
const LABELER = "did:plc:labeler";

/**
 * The defaults describe a label that blurs nothing and shows as a badge, as `artist` does below.
 * `members` is spread last, so a case names only what differs.
 */
function definition(identifier: string, members: Partial<LabelDefinition> = {}): LabelDefinition {
  return { identifier, blurs: "none", severity: "inform", defaultSetting: "warn", locales: [], ...members };
}
/**
 * Only `labelValueDefinitions` is filled: the cases find their definitions there although
 * `labelValues` stays empty.
 */
function labeler(...definitions: LabelDefinition[]): LabelerView {
  return {
    uri: `at://${LABELER}/app.bsky.labeler.service/self`,
    cid: "cid",
    creator: { did: LABELER, handle: "labeler.example" },
    indexedAt: "2026-01-01T00:00:00.000Z",
    policies: { labelValues: [], labelValueDefinitions: definitions },
  };
}
function label(val: string, src = LABELER): Label {
  return { val, src, uri: "at://post", cts: "2026-01-01T00:00:00.000Z" };
}
/**
 * Labels of the author come first and labels of the post itself second; the getters for posts
 * judge both together.
 */
function post(authorLabels: Label[], labels: Label[] = []): PostView {
  return {
    uri: "at://post",
    cid: "cid",
    author: { did: "did:plc:author", handle: "author.example", labels: authorLabels },
    record: { $type: "app.bsky.feed.post", text: "", createdAt: "2026-01-01T00:00:00.000Z" },
    indexedAt: "2026-01-01T00:00:00.000Z",
    labels,
  };
}
/**
 * Entries keep the order of the tuples, and a value given twice makes two entries, which the case
 * about two devices relies on.
 */
function savedFeeds(...values: [value: string, pinned: boolean][]): PreferenceRecord {
  return {
    $type: "app.bsky.actor.defs#savedFeedsPrefV2",
    items: values.map(([value, pinned]) => ({ id: `id-${value}`, type: "feed", value, pinned })),
  };
}
function pins(preferences: Preferences): string[] {
  return preferences.getPinnedFeeds().map((item) => item.value);
}

it("names no labeler that servers can't read", () => {
  const labelers = [{ did: "labeler.example" }, { did: LABELER }];
  const preferences = new Preferences([{ $type: "app.bsky.actor.defs#labelersPref", labelers }], []);
  // The entry that is no DID is dropped, and the network's own labeler is added at the end
  // although no record names it.
  expect(preferences.getLabelerDids()).toEqual([LABELER, BSKY_LABELER_DID]);
});

it("gives signed-out readers one feed and the network's own labeler", () => {
  const preferences = Preferences.createLoggedOutPreferences();
  expect(pins(preferences)).toEqual([LOGGED_OUT_FEED_URI]);
  expect(preferences.getLabelerDids()).toEqual([BSKY_LABELER_DID]);
  expect(preferences.persist).toBe(false);
  // Pinning goes through a copy, and the copy has to carry the flag along: with the default of
  // true, a signed-out value would turn into one that is meant for a server.
  expect(preferences.pinFeed("at://other").persist).toBe(false);
});

it("changes copies only, and keeps what it doesn't know", () => {
  const unknown = { $type: "com.example.pref", nested: { list: [1] } } as unknown as PreferenceRecord;
  const before = new Preferences([unknown, savedFeeds(["a", false])], [labeler()]);
  // Serialized before the mutators run, since comparing the object with itself afterwards would
  // pass even if it had been changed in place.
  const text = JSON.stringify(before);
  const after = before
    .pinFeed("a")
    .subscribeLabeler("did:plc:new", { ...labeler(), creator: { did: "did:plc:new", handle: "new.example" } })
    .hidePost("at://hidden");
  expect(JSON.stringify(before)).toBe(text);
  expect(after.obj[0]).toEqual(unknown);
  expect(pins(after)).toEqual(["a"]);
  expect(after.isPostHidden("at://hidden")).toBe(true);
  // One definition was there from the start, and the subscription adds the second.
  expect(after.labelerDefs).toHaveLength(2);
});

it("hides so many posts only that the server still takes the preferences", () => {
  // 3000 addresses of about 50 characters make some 160,000 characters of JSON, more than twice
  // the bound below, so more than half of the entries have to go.
  const items = Array.from(
    { length: 3000 },
    (_, index) => `at://did:plc:somebodyorother/app.bsky.feed.post/${index}`,
  );
  const stored = [{ $type: "app.bsky.actor.defs#tavrelHiddenPostsPref", items }] satisfies PreferenceRecord[];
  const preferences = new Preferences(stored, []).hidePost("at://new");
  expect(JSON.stringify(preferences.obj).length).toBeLessThan(75_000);
  // Entries are dropped from the front, where the oldest are: the first is gone, while the last
  // stored one and the new one remain. The fallback to an empty string is there for the type of
  // the indexed access.
  expect([items[0], items[2999], "at://new"].map((uri) => preferences.isPostHidden(uri ?? ""))).toEqual([
    false,
    true,
    true,
  ]);
});

it("hides what was hidden with another client, too", () => {
  const elsewhere = {
    $type: "app.bsky.actor.defs#hiddenPostsPref",
    items: ["at://there"],
  } as PreferenceRecord;
  const preferences = new Preferences([elsewhere], []).hidePost("at://here");
  const uris = ["at://there", "at://here", "at://other"];
  expect(uris.filter((uri) => preferences.isPostHidden(uri))).toEqual(["at://there", "at://here"]);
  // The other client's record is read but not written; the new address goes into another record.
  expect(preferences.obj[0]).toEqual(elsewhere);
});

describe("saved feeds", () => {
  // Shared by the cases of this block, which works only because mutators leave the value they are
  // called on as it was.
  const preferences = new Preferences([savedFeeds(["a", true], ["b", false], ["c", true], ["d", true])], []);

  it("pins in place, or at the end with a key of its own", () => {
    // `b` is saved second but not pinned, so pinning it brings it up between `a` and `c` rather
    // than at the end.
    expect(pins(preferences.pinFeed("b"))).toEqual(["a", "b", "c", "d"]);
    const [added] = preferences.pinFeed("new", "list").getPinnedFeeds().slice(-1);
    expect(added).toMatchObject({ value: "new", type: "list", pinned: true });
    expect(added?.id).toHaveLength(13);
    expect(preferences.unpinFeed("c").isFeedPinned("c")).toBe(false);
  });

  it("puts the wanted pins first and keeps the others saved", () => {
    const reordered = preferences.setPinnedItems(["d", "unknown", "b"]);
    expect(pins(reordered)).toEqual(["d", "b"]);
    // Reads the record itself, because `pins` can't show where the entries went that are no longer
    // pinned.
    const order = (value: Preferences) =>
      Preferences.getSavedFeedsPreference(value.obj)?.items.map((item) => item.value);
    // `d` and `b` lead in the order asked for, `a` and `c` follow unpinned in their old order, and
    // `unknown` is passed over since it was never saved.
    expect(order(reordered)).toEqual(["d", "b", "a", "c"]);
    expect(order(preferences.setPinnedItems([]))).toEqual(["a", "b", "c", "d"]);
  });

  it("that two devices have saved twice are pinned once, and unpinned at once", () => {
    // `a` is there twice. If unpinning changed only the first entry, the second would still bring
    // it up as pinned.
    const twice = new Preferences([savedFeeds(["a", true], ["b", true], ["a", true])], []);
    expect(pins(twice)).toEqual(["a", "b"]);
    expect(pins(twice.unpinFeed("a"))).toEqual(["b"]);
  });

  it("begin with the people whom the reader follows", () => {
    const first = new Preferences([], []).pinFeed("a");
    // An account without any record of saved feeds gets the timeline put in before the feed that
    // it pins.
    expect(first.getPinnedFeeds()).toMatchObject([{ type: "timeline", value: "following" }, { value: "a" }]);
  });

  it("go on with what somebody had saved who has been away for years", () => {
    const cats = "at://did:plc:maker/app.bsky.feed.generator/cats";
    const dogs = "at://did:plc:maker/app.bsky.feed.generator/dogs";
    const friends = "at://did:plc:maker/app.bsky.graph.list/friends";
    // The older record has two plain lists of addresses in place of entries. `cats` is in both and
    // must come out once, while `dogs` is saved without being pinned.
    const old = { $type: "app.bsky.actor.defs#savedFeedsPref", pinned: [friends, cats], saved: [cats, dogs] };
    const returned = new Preferences([old as PreferenceRecord], []);
    expect(pins(returned)).toEqual(["following", friends, cats]);
    // The older record holds no types, so they come from the addresses: `friends` lies in the list
    // collection and becomes a list, the others become feeds.
    expect(returned.pinFeed(dogs).getPinnedFeeds()).toMatchObject([
      { type: "timeline" },
      { type: "list", value: friends },
      { type: "feed", value: cats },
      { type: "feed", value: dogs },
    ]);
  });
});

describe("labels", () => {
  it("judges posts by the strongest label that blurs", () => {
    const preferences = new Preferences(
      [],
      [
        labeler(
          definition("spoiler", { blurs: "media" }),
          definition("scam", { blurs: "content", defaultSetting: "hide" }),
          definition("artist"),
          definition("quiet", { defaultSetting: "ignore" }),
        ),
      ],
    );
    const labeled = post(
      [label("artist"), label("spoiler"), label("quiet")],
      [label("sexual", "did:plc:any"), label("porn", "did:plc:any"), label("scam"), label("unknown")],
    );
    // `porn` is set to hide and so goes before `spoiler`, which only warns. It is a built-in
    // label, so it counts from a source that nobody subscribes to, and no labeler is named.
    expect(preferences.getMediaLabel(labeled)).toMatchObject({
      label: { val: "porn" },
      visibility: "hide",
      labeler: null,
    });
    expect(preferences.getContentLabel(labeled)?.label.val).toBe("scam");
    // Of the seven labels only this one is a badge: `spoiler` and `scam` blur, `quiet` is ignored
    // by default, `unknown` has no definition, and `sexual` and `porn` are built in rather than
    // defined by the labeler.
    expect(preferences.getBadgeLabelsForPost(labeled).map((badge) => badge.label.val)).toEqual(["artist"]);
    expect(preferences.getMediaLabel(post([label("spoiler"), label("sexual")]))?.label.val).toBe("spoiler");
    // A labeler's definition counts only for labels that it gave itself; the same value from a
    // stranger finds none.
    expect(preferences.getContentLabel(post([label("scam", "did:plc:stranger")]))).toBeNull();
    // Placeholders of deleted posts carry no labels at all.
    expect(preferences.getBadgeLabelsForPost({} as PostView)).toEqual([]);
  });

  it("can be thousands on one post", () => {
    const judge = (count: number) => {
      const names = Array.from({ length: count }, (_, index) => `label-${index}`);
      // Definitions grow along with the labels, so a search through all definitions for each label
      // would show up as quadratic growth.
      const policies = { labelValues: [], labelValueDefinitions: names.map((name) => definition(name)) };
      const preferences = new Preferences([], [{ ...labeler(), policies }]);
      return preferences.getBadgeLabelsForPost(post(names.map((name) => label(name))));
    };
    // Makes sure that the measured function does its full work, as an early empty result would
    // look fast at any size.
    expect(judge(100)).toHaveLength(100);
    expect(growsQuadratically(judge)).toBe(false);
  });

  it("doesn't cover somebody's posts for what is in their portrait", () => {
    const preferences = new Preferences([], []);
    // The two labels differ only in `uri`: a bare DID marks the whole account, the address of the
    // profile record marks what is in the profile.
    const ofAccount = { ...label("porn"), uri: "did:plc:author" };
    const ofPortrait = { ...label("porn"), uri: "at://did:plc:author/app.bsky.actor.profile/self" };
    expect(preferences.getMediaLabel(post([ofPortrait]))).toBeNull();
    // The label of the portrait comes first in the list and is still passed over for the one of
    // the account.
    expect(preferences.getMediaLabel(post([ofPortrait, ofAccount]))?.label).toEqual(ofAccount);
    expect(preferences.getProfileBlurLabel({ labels: [ofPortrait] })?.label).toEqual(ofPortrait);
  });

  it("shows a severe label of a profile as badge and blur", () => {
    const preferences = new Preferences(
      [],
      [labeler(definition("impostor", { blurs: "content", severity: "alert" }))],
    );
    const profile = { labels: [label("impostor")] };
    expect(preferences.getBadgeLabelsForProfile(profile)).toHaveLength(1);
    expect(preferences.getProfileBlurLabel(profile)?.label.val).toBe("impostor");
    expect(preferences.getProfileBlurLabel(null)).toBeNull();
  });

  it("follows the account's settings, save for labels that nobody can change", () => {
    // Not even those that a labeler calls so.
    const spoiler = { ...definition("spoiler", { blurs: "media" }), configurable: false };
    const preferences = new Preferences([], [labeler(spoiler)])
      .setContentLabelPref({ label: "spoiler", visibility: "hide", labelerDid: LABELER })
      .setContentLabelPref({ label: "porn", visibility: "ignore" })
      .setContentLabelPref({ label: "!hide", visibility: "ignore" });
    // The labeler calls its label not configurable, yet the reader's choice replaces the default
    // of warn.
    expect(preferences.getMediaLabel(post([label("spoiler")]))?.visibility).toBe("hide");
    expect(preferences.getMediaLabel(post([label("porn")]))).toBeNull();
    // `!hide` is fixed by its built-in definition, so the stored "ignore" has no effect.
    expect(preferences.getContentLabel(post([label("!hide")]))?.visibility).toBe("hide");
    const switchedOff = { $type: "app.bsky.actor.defs#adultContentPref", enabled: false } as const;
    const atWork = new Preferences([...preferences.obj, switchedOff], []);
    // The earlier "ignore" for `porn` is still stored, but with adult content switched off it no
    // longer counts and the default comes back.
    expect(atWork.getMediaLabel(post([label("porn")]))?.visibility).toBe("hide");
    // Three settings are stored, but only the one for `spoiler` names this labeler.
    expect(preferences.getLabelerSettings(LABELER)).toHaveLength(1);
    // `toStrictEqual` also fails on members that are present but undefined, so a setting without a
    // labeler must not have the `labelerDid` key at all.
    expect(preferences.obj[1]).toStrictEqual({
      $type: "app.bsky.actor.defs#contentLabelPref",
      label: "porn",
      visibility: "ignore",
    });
  });

  it("follows what accounts have set in the network's first years, when labels had other names", () => {
    // `nsfw` is read for `porn`, `suggestive` for `sexual` and `gore` for `graphic-media`; the old
    // value "show" means the same as "ignore".
    const settings = Object.entries({ nsfw: "show", suggestive: "hide", gore: "ignore" });
    const chosen = settings.map(
      ([label, visibility]): PreferenceRecord => ({
        $type: "app.bsky.actor.defs#contentLabelPref",
        label,
        visibility,
      }),
    );
    const adult = (enabled: boolean) => ({ $type: "app.bsky.actor.defs#adultContentPref", enabled }) as const;
    const judge = (isAdult: boolean) =>
      ["porn", "sexual", "graphic-media"].map(
        (val) =>
          new Preferences([...chosen, adult(isAdult)], []).getMediaLabel(post([label(val)]))?.visibility,
      );
    expect(judge(true)).toEqual([undefined, "hide", undefined]);
    // With adult content off, the two lenient choices fall back to their defaults, hide and warn.
    // The choice to hide `sexual` stands, since the switch overrides only "ignore".
    expect(judge(false)).toEqual(["hide", "hide", "warn"]);
  });

  it("subscribes a labeler once and forgets all of it", () => {
    const unlisted = new Preferences([], [labeler()]);
    // No record subscribes to this labeler, so there is nothing to undo and its definitions stay.
    expect(unlisted.unsubscribeLabeler(LABELER).labelerDefs).toHaveLength(1);
    const subscribed = unlisted.subscribeLabeler(LABELER, labeler()).subscribeLabeler(LABELER, labeler());
    // The second subscription adds neither another entry nor another view.
    expect(subscribed.getLabelerDids()).toEqual([LABELER, BSKY_LABELER_DID]);
    expect(subscribed.labelerDefs).toHaveLength(1);
    const left = subscribed.unsubscribeLabeler(LABELER);
    expect([left.isSubscribedToLabeler(LABELER), left.labelerDefs]).toEqual([false, []]);
  });
});

describe("what was used lately", () => {
  beforeEach(() => {
    // The clock starts at a known value and moves only when a case advances it, so timestamps can
    // be compared exactly.
    vi.useFakeTimers({ now: 1000 });
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  it("keeps the newest searches, each once", () => {
    let preferences = new Preferences([], []);
    // `a` comes back with spaces around it as the sixth query and moves ahead of `e`. Five are
    // kept, so `b` drops out, and the blank query at the end isn't stored.
    for (const query of ["a", "b", "c", "d", "e", " a ", "f", "   "]) {
      vi.advanceTimersByTime(1);
      preferences = preferences.addRecentSearch(query);
    }
    expect(preferences.getRecentSearches().map(({ q }) => q)).toEqual(["f", "a", "e", "d", "c"]);
    // The repeated search takes the newer time: six steps of one millisecond after 1000.
    expect(preferences.getRecentSearches()[1]?.ts).toBe(1006);
    expect(preferences.removeRecentSearch("a").getRecentSearches()).toHaveLength(4);
    // One character above the limit, so that the query is cut instead of refused.
    expect(preferences.addRecentSearch("x".repeat(301)).getRecentSearches()[0]?.q).toHaveLength(300);
  });

  it("keeps the ten profiles opened last", () => {
    let preferences = new Preferences([], []);
    for (let n = 0; n < 12; n++) preferences = preferences.addRecentSearchProfile(`did:${n}`);
    // Of the twelve, 2 to 11 are left at this point. Opening 5 again moves it to the front without
    // a second entry, and the empty DID is ignored.
    preferences = preferences.addRecentSearchProfile("did:5").addRecentSearchProfile("");
    expect(preferences.getRecentSearchProfiles()).toEqual(
      [5, 11, 10, 9, 8, 7, 6, 4, 3, 2].map((n) => `did:${n}`),
    );
    expect(preferences.removeRecentSearchProfiles(["did:5", "did:2"]).getRecentSearchProfiles()).toHaveLength(
      8,
    );
  });

  it("reads what other clients left behind", () => {
    // A time written as text is read as a number, and one that can't be read becomes 0. Entries
    // without a usable query, here null, a blank one and a bare string, are left out.
    const searches = [{ q: "a", ts: "12" }, { q: "b", ts: "soon" }, null, { q: " " }, "c"];
    const stored = {
      $type: "app.bsky.actor.defs#tavrelSearchHistoryPref",
      searches,
      profiles: "none",
      extra: 1,
    } as const;
    const preferences = new Preferences([stored], []);
    expect(preferences.getRecentSearches()).toEqual([
      { q: "a", ts: 12 },
      { q: "b", ts: 0 },
    ]);
    expect(preferences.getRecentSearchProfiles()).toEqual([]);
    // Only the member that is written gets repaired: the odd `searches` and the unknown `extra`
    // stay as they were stored.
    expect(preferences.addRecentSearchProfile("did:1").obj[0]).toEqual({ ...stored, profiles: ["did:1"] });
    const broken = new Preferences(
      [{ $type: "app.bsky.actor.defs#tavrelSearchHistoryPref", searches: 1 }],
      [],
    );
    // Here `searches` is no list at all, and neither removing nor adding may fail on it.
    expect(broken.removeRecentSearch("a").addRecentSearch("a").getRecentSearches()).toHaveLength(1);
  });

  it("keeps of a GIF what the client reads", () => {
    const tinygif = { url: "https://gif.example/tiny", dims: [1, 2], size: 5 };
    // `tinygif` keeps its address and dimensions but loses its size, `mp4` keeps the address
    // alone, and the empty `webp` goes.
    const gif = {
      id: "1",
      title: "Hi",
      media_formats: { tinygif, mp4: { url: "m", dims: [1, 2] }, webp: {} },
    };
    // Added twice to show that the same GIF is listed once.
    const preferences = new Preferences([], []).addRecentGif(gif).addRecentGif(gif);
    expect(JSON.parse(JSON.stringify(preferences.getRecentGifs()))).toEqual([
      {
        id: "1",
        title: "Hi",
        media_formats: { tinygif: { url: tinygif.url, dims: [1, 2] }, mp4: { url: "m" } },
      },
    ]);
    // It offers only a format that isn't kept, so nothing usable would remain and the list stays
    // at one.
    const unusable: GifObject = { id: "2", media_formats: { gif: tinygif } };
    expect(preferences.addRecentGif(unusable).getRecentGifs()).toHaveLength(1);
  });
});

it("keeps settings for each plugin and clears them all", () => {
  const record = (data: unknown): PreferenceRecord => ({
    $type: "app.bsky.actor.defs#tavrelPluginSettingsPref",
    pluginId: "one",
    data,
  });
  // Plugin `one` has two records. Reading takes the first, and clearing has to remove both, or the
  // second would then come up as its settings.
  const preferences = new Preferences([record(1), record(2)], []).setPluginSettings("two", { on: true });
  expect(preferences.getPluginSettings("one")).toBe(1);
  const cleared = preferences.clearPluginSettings("one");
  expect([cleared.getPluginSettings("one"), cleared.getPluginSettings("two")]).toEqual([null, { on: true }]);
  expect(cleared.obj).toHaveLength(1);
});

it("leaves out entries of the installed plugins that are none", () => {
  const plugin = { id: "p", name: "P", version: "1", repo: null, enabled: true };
  const record = {
    $type: "app.bsky.actor.defs#tavrelInstalledPluginsPref",
    plugins: [null, "p", { id: "nameless" }, plugin],
  } as unknown as PreferenceRecord;
  // Null, a bare string and an object with nothing but an id are all dropped, so callers can read
  // the members of what is left.
  expect(new Preferences([record], []).getInstalledPlugins()).toEqual([plugin]);
});
