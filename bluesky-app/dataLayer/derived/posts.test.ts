import { describe, expect, it, vi } from "vitest";
import { isPostView } from "../../core/dataHelpers.ts";
import type { FeedViewPost, LabelerView, PostView, PreferenceRecord } from "../../core/wire.ts";
import { markDeleted } from "../mutations/deps.ts";
import { createProfileMutations } from "../mutations/profiles.ts";
import { Preferences } from "../preferences.ts";
import { makePost, makeProfile, postUri } from "../requests/fixture.ts";
import { setUpDerived } from "./fixture.ts";

type Embed = NonNullable<PostView["embed"]>;
const mutedWord: PreferenceRecord = {
  $type: "app.bsky.actor.defs#mutedWordsPref",
  items: [{ id: "1", value: "spoiler", targets: ["content"], actorTarget: "all" }],
};
const hiddenPost = (uri: string): PreferenceRecord => ({
  $type: "app.bsky.actor.defs#tavrelHiddenPostsPref",
  items: [uri],
});
const withText = (name: string, text: string): PostView => {
  const post = makePost(name);
  return { ...post, record: { ...post.record, text } };
};

function quoteOf(post: PostView, embeds: Embed[] = []): Embed {
  const { uri, cid, author, labels, indexedAt, record } = post;
  const viewRecord = {
    $type: "app.bsky.embed.record#viewRecord",
    uri,
    cid,
    author,
    labels,
    indexedAt,
  } as const;
  const value = record as unknown as { [member: string]: unknown };
  return { $type: "app.bsky.embed.record#view", record: { ...viewRecord, value, embeds } };
}
function blockedQuoteOf(name: string, viewer: object = {}): Embed {
  const author = { did: `did:plc:${name.split("/")[0]}`, viewer };
  return {
    $type: "app.bsky.embed.record#view",
    record: { $type: "app.bsky.embed.record#viewBlocked", uri: postUri(name), blocked: true, author },
  };
}

it("judges each post of a feed and each quote once, and for a like that one post again", () => {
  const { dataStore, derived, patchStore } = setUpDerived({ preferences: [mutedWord] });
  const posts = Array.from({ length: 1000 }, (_, index) =>
    makePost(`${index % 100}/${index}`, {
      likeCount: 3,
      ...(index % 4 === 0 && { embed: quoteOf(makePost(`quoted/${index}`)) }),
    }),
  );
  dataStore.setPosts(posts);
  dataStore.$feeds.set("following", { feed: posts.map((post) => ({ post })), cursor: null });
  const read = () => derived.$hydratedFeeds.get("following")?.feed ?? [];
  const preferences = derived.$preferences.get() ?? new Preferences([], []);
  const judge = vi.spyOn(preferences, "isPostHidden");

  const before = read();
  expect(before).toHaveLength(1000);
  expect(judge).toHaveBeenCalledTimes(1250);
  judge.mockClear();
  patchStore.addPostPatch(postUri("7/7"), { type: "addLike" });
  const after = read();
  expect(judge).toHaveBeenCalledTimes(1);
  expect(after.filter((item, index) => item !== before[index])).toMatchObject([
    { post: { uri: postUri("7/7"), likeCount: 4 } },
  ]);
});

describe("blocks", () => {
  it("put a placeholder in a post's place for as long as they last", () => {
    const { derived, dataStore, patchStore } = setUpDerived({ preferences: [hiddenPost(postUri("a/2"))] });
    const post = makePost("a/1");
    dataStore.setPosts([post]);
    const id = patchStore.addProfilePatch("did:plc:a", { type: "blockProfile" });
    expect(derived.$hydratedPosts.get(post.uri)).toEqual({
      $type: "app.bsky.feed.defs#blockedPost",
      uri: post.uri,
      author: { ...post.author, viewer: { blocking: "fake blocking" } },
      blocked: true,
    });
    patchStore.removeProfilePatch("did:plc:a", id);
    expect(derived.$hydratedPosts.get(post.uri)).toBe(post);

    const blocked = { $type: "app.bsky.feed.defs#blockedPost", uri: postUri("a/2"), blocked: true } as const;
    dataStore.setPosts([{ ...blocked, author: { did: "did:plc:a", viewer: { blocking: "at://block" } } }]);
    expect(derived.$hydratedPosts.get(blocked.uri)).toMatchObject({ ...blocked, viewer: { isHidden: true } });
  });

  const quoted = withText("b/1", "A spoiler");
  it.each<[string, object, PostView | null, boolean, object]>([
    [
      "by the reader",
      { blocking: "at://block" },
      quoted,
      false,
      { $type: "app.bsky.embed.record#viewBlocked" },
    ],
    ["of the reader", { blockedBy: true }, quoted, false, { $type: "app.bsky.embed.record#viewBlocked" }],
    ["between others, not loaded", {}, null, false, { $type: "app.bsky.embed.record#viewBlocked" }],
    [
      "between others, gone",
      {},
      null,
      true,
      { $type: "app.bsky.embed.record#viewNotFound", uri: quoted.uri },
    ],
    [
      "between others",
      {},
      quoted,
      false,
      { $type: "app.bsky.embed.record#viewRecord", value: quoted.record, hasMutedWord: true, isHidden: true },
    ],
  ])("decide about a quote: %s", (_, viewer, stored, isGone, expected) => {
    const { derived, dataStore } = setUpDerived({ preferences: [mutedWord, hiddenPost(quoted.uri)] });
    const post = makePost("a/1", { embed: blockedQuoteOf("b/1", viewer) });
    dataStore.setPosts(stored ? [post, stored] : [post]);
    if (isGone) dataStore.$unavailablePosts.set(quoted.uri, { $type: "__unavailablePost", uri: quoted.uri });
    expect(derived.$hydratedPosts.get(post.uri)).toMatchObject({ embed: { record: expected } });
  });

  it("leave posts that quote each other in a circle readable", () => {
    const { derived, dataStore } = setUpDerived();
    const circle = [
      makePost("a/1", { embed: blockedQuoteOf("b/1") }),
      makePost("b/1", { embed: blockedQuoteOf("a/1") }),
    ];
    dataStore.setPosts([...circle, makePost("c/1", { embed: blockedQuoteOf("a/1") })]);
    for (const post of circle) expect(derived.$hydratedPosts.get(post.uri)).toBe(post);
    expect(derived.$hydratedPosts.get(postUri("c/1"))).toMatchObject({
      embed: { record: { uri: postUri("a/1"), embeds: [{ record: { uri: postUri("b/1") } }] } },
    });
  });

  it("show no more than two quotes of a long chain", () => {
    const { derived, dataStore } = setUpDerived();
    const embed = (name: string) => ({ embed: blockedQuoteOf(name) });
    const chain = [
      makePost("a/1", embed("b/1")),
      makePost("b/1", embed("a/2")),
      makePost("a/2", embed("b/2")),
    ];
    dataStore.setPosts([...chain, makePost("b/2")]);
    const [{ record }] = Object(derived.$hydratedPosts.get(postUri("a/1"))).embed.record.embeds;
    expect(record.uri).toBe(postUri("a/2"));
    expect(record).not.toHaveProperty("embeds");
  });
});

describe("what a loaded timeline still holds of somebody", () => {
  const quoted = makePost("b/1");
  const quoting = makePost("a/1", { embed: quoteOf(quoted) });
  const by = makeProfile("did:plc:b");
  const reason = { $type: "app.bsky.feed.defs#reasonRepost", by, indexedAt: "" } as const;

  it.each(["block", "mute"] as const)(
    "leaves with a %s, and comes back when it is lifted",
    async (relation) => {
      const setup = setUpDerived({
        api: {
          blockActor: async () => ({ uri: "at://block" }),
          unblockActor: async () => {},
          muteActor: async () => {},
          unmuteActor: async () => {},
        },
      });
      const { dataStore, derived } = setup;
      const { blockProfile, unblockProfile, muteProfile, unmuteProfile } = createProfileMutations(setup);
      const feed: FeedViewPost[] = [
        { post: quoting },
        { post: makePost("c/1"), reason },
        { post: makePost("d/1") },
      ];
      dataStore.setPosts(feed.map(({ post }) => post));
      dataStore.$feeds.set("following", { feed, cursor: null });
      const read = () => derived.$hydratedFeeds.get("following")?.feed.map(({ post }) => post.uri);
      await (relation === "block" ? blockProfile : muteProfile)(by);
      expect(read()).toEqual([postUri("d/1")]);
      // An answer that was given before.
      dataStore.setPosts([quoting]);
      expect(read()).toEqual([postUri("d/1")]);
      const known = dataStore.$profiles.get(by.did) ?? by;
      await (relation === "block" ? unblockProfile : unmuteProfile)(known);
      expect(read()).toHaveLength(3);
    },
  );

  it("says in place of a quote that the post is deleted", () => {
    const { dataStore, derived } = setUpDerived();
    dataStore.setPosts([quoted, quoting]);
    markDeleted({ dataStore }, quoted.uri);
    expect(derived.$hydratedPosts.get(quoting.uri)).toMatchObject({
      embed: { record: { $type: "app.bsky.embed.record#viewNotFound" } },
    });
  });
});

describe("the account's preferences", () => {
  const label = (val: string, src = "did:plc:labeler") => ({
    src,
    val,
    uri: "at://subject",
    cts: "2026-01-01T00:00:00.000Z",
  });
  const labeler: LabelerView = {
    uri: "at://did:plc:labeler/app.bsky.labeler.service/self",
    cid: "cid",
    creator: makeProfile("did:plc:labeler"),
    indexedAt: "2026-01-01T00:00:00.000Z",
    policies: {
      labelValues: ["rude"],
      labelValueDefinitions: [
        { identifier: "rude", blurs: "none", severity: "inform", defaultSetting: "warn", locales: [] },
      ],
    },
  };

  it("mark posts, their quotes and the quotes of these, and nothing deeper", () => {
    const third = quoteOf(withText("d/1", "spoiler"));
    const second = quoteOf(withText("c/1", "spoiler"), [third]);
    const post = makePost("a/1", { embed: quoteOf(makePost("b/1"), [second]) });
    const { derived, dataStore } = setUpDerived({ preferences: [mutedWord] });
    dataStore.setPosts([post]);
    const hydrated = derived.$hydratedPosts.get(post.uri) as PostView;
    expect(hydrated.viewer).toBeUndefined();
    expect(hydrated).toMatchObject({
      embed: { record: { embeds: [{ record: { hasMutedWord: true, embeds: [third] } }] } },
    });
    expect(hydrated).not.toHaveProperty("embed.record.hasMutedWord");
  });

  it("keep nothing from readers that they have written themselves", () => {
    const author = makeProfile("did:plc:me", { labels: [label("rude")] });
    const own = { ...withText("me/1", "No spoiler, please"), author };
    const theirs = makePost("b/1", { embed: quoteOf(own) });
    const hide = {
      $type: "app.bsky.actor.defs#contentLabelPref",
      label: "rude",
      visibility: "hide",
    } as const;
    const { derived, dataStore } = setUpDerived({
      labelers: [labeler],
      preferences: [mutedWord, { ...hide, labelerDid: "did:plc:labeler" }],
      userDid: "did:plc:me",
    });
    const feed = [own, theirs].map((post) => ({ post }));
    dataStore.setPosts([own, theirs]);
    dataStore.$feeds.set("following", { feed, cursor: null });
    const shown = derived.$hydratedFeeds.get("following")?.feed.map(({ post }) => post.uri);
    expect(shown).toEqual([own.uri, theirs.uri]);
  });

  it("judge labels of posts and their authors", () => {
    const { derived, dataStore } = setUpDerived({ labelers: [labeler] });
    const author = makeProfile("did:plc:a", { labels: [label("sexual"), label("rude")] });
    const labelled = makePost("a/1", { author, labels: [label("porn"), label("rude", "did:plc:unknown")] });
    const plain = makePost("b/1");
    dataStore.setPosts([labelled, plain]);
    dataStore.setProfiles([author]);
    const hydrated = derived.$hydratedPosts.get(labelled.uri);
    expect(hydrated).toMatchObject({
      badgeLabels: [{ label: label("rude"), labeler, visibility: "warn" }],
      mediaLabel: { label: label("porn"), labeler: null, visibility: "hide" },
      author: { blurLabel: { label: label("sexual"), visibility: "warn" } },
    });
    expect(hydrated).not.toHaveProperty("contentLabel");
    expect(derived.$hydratedPosts.get(plain.uri)).toBe(plain);
    expect(derived.$hydratedProfiles.get("did:plc:a")).toMatchObject({
      badgeLabels: [{ label: label("rude") }],
      blurLabel: { label: label("sexual") },
    });
  });

  it("don't stumble over deleted posts, quoted feeds or missing quotes", () => {
    const { derived, dataStore } = setUpDerived({ preferences: [mutedWord, hiddenPost("at://other")] });
    const generator = { $type: "app.bsky.feed.defs#generatorView", uri: "at://feed", displayName: "Cats" };
    const missing = { $type: "app.bsky.embed.record#viewNotFound", uri: "at://gone", notFound: true };
    const posts = [generator, missing].map((record, index) =>
      makePost(`a/${index}`, { embed: { $type: "app.bsky.embed.record#view", record } as Embed }),
    );
    const deleted = makePost("a/deleted");
    dataStore.$feeds.set("following", { feed: [...posts, deleted].map((post) => ({ post })), cursor: null });
    dataStore.setPosts([
      ...posts,
      { $type: "app.bsky.feed.defs#notFoundPost", uri: deleted.uri, notFound: true },
    ]);
    expect(derived.$hydratedFeeds.get("following")?.feed.map((item) => item.post)).toEqual(posts);
  });

  it("leave a feed without a post whose quote makes no sense, and with all others", () => {
    vi.spyOn(console, "error").mockReturnValue();
    const { derived, dataStore } = setUpDerived();
    const embed = { $type: "app.bsky.embed.record#view", record: "x" } as unknown as Embed;
    const posts = [makePost("a/1"), makePost("a/2", { embed })];
    dataStore.setPosts(posts);
    dataStore.$feeds.set("following", { feed: posts.map((post) => ({ post })), cursor: null });
    expect(derived.$hydratedFeeds.get("following")?.feed.map((item) => item.post)).toEqual([posts[0]]);
  });

  it("come late, and a pending change that they refuse hides nothing", () => {
    const { derived, dataStore, patchStore, setPreferences } = setUpDerived({ withPreferences: false });
    const post = makePost("a/1");
    dataStore.setPosts([post]);
    expect(derived.$hydratedPosts.get(post.uri)).toBeNull();
    setPreferences([]);
    patchStore.addPreferencePatch({ type: "pinFeed", feedUri: "at://feed", entryType: "feed" });
    expect(derived.$hydratedPosts.get(post.uri)).toBe(post);
  });
});

it("shows a link to a group chat as an invitation once its preview is there", () => {
  const { derived, dataStore } = setUpDerived();
  const external = { uri: "/chat/abcdefg", title: "Join", description: "" };
  const post = makePost("a/1", { embed: { $type: "app.bsky.embed.external#view", external } });
  dataStore.setPosts([post]);
  expect(derived.$hydratedPosts.get(post.uri)).toBe(post);
  const preview = { $type: "chat.bsky.group.defs#invalidJoinLinkPreviewView", code: "abcdefg" } as const;
  dataStore.$joinLinkPreviewsByCode.set("abcdefg", preview);
  expect(derived.$hydratedPosts.get(post.uri)).toMatchObject({
    embed: { $type: "chat.bsky.embed.joinLink#view", joinLinkPreview: preview },
  });
});

it("tells posts from placeholders also where the network has not named their type", () => {
  const { $type: _, ...post } = makePost("a/1");
  const { derived, dataStore, setPreferences } = setUpDerived();
  dataStore.setPosts([post as PostView]);
  const hydrated = derived.$hydratedPosts.get(postUri("a/1"));
  expect(isPostView(hydrated)).toBe(true);
  // Every search that is remembered changes the preferences; no list may be drawn again for that.
  setPreferences([mutedWord]);
  expect(derived.$hydratedPosts.get(postUri("a/1"))).toBe(hydrated);
});
