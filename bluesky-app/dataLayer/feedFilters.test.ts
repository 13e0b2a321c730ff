/*
 * Exercises the four feed filter functions with hand-built items and checks which of them stay,
 * mostly by URI and in order. Small builders make authors, posts, quotes, replies and reposts with
 * just the fields that a case needs. An item that should stay is built so that no other rule
 * catches it, since each function runs a whole chain of filters. The home timeline cases go
 * through a local helper that turns view settings into a preference record, and the custom feed
 * cases run from a table.
 */
import { describe, expect, it } from "vitest";
import type {
  FeedViewPost,
  Label,
  LabelDecision,
  LabelerView,
  PostView,
  ProfileViewBasic,
} from "../core/wire.ts";
import {
  filterAlgorithmicFeed,
  filterAuthorFeed,
  filterBookmarksFeed,
  filterFollowingFeed,
} from "./feedFilters.ts";
import { Preferences } from "./preferences.ts";

type Viewer = NonNullable<ProfileViewBasic["viewer"]>;

/**
 * The empty viewer default describes an account that the reader neither follows, mutes nor blocks,
 * so a test names just the relation it is about.
 */
function person(did: string, viewer: Viewer = {}, labels: Label[] = []): ProfileViewBasic {
  return { did, handle: `${did}.example`, viewer, labels };
}
const me = person("me");
const friend = person("friend", { following: "at://follow" });
const stranger = person("stranger");
const muted = person("muted", { muted: true });
/**
 * The label's source is the account's own did, as for a label that an account puts on itself.
 */
const shy = person("shy", {}, [
  { val: "!no-unauthenticated", src: "shy", uri: "", cts: "2026-01-01T00:00:00.000Z" },
]);

/**
 * The members are spread last, so a case can override a default such as the record as well as add
 * an embed, viewer or label.
 */
function post(uri: string, author: ProfileViewBasic, members: Partial<PostView> = {}): PostView {
  return {
    $type: "app.bsky.feed.defs#postView",
    uri,
    cid: "cid",
    author,
    record: { $type: "app.bsky.feed.post", text: "", createdAt: "2026-01-01T00:00:00.000Z" },
    indexedAt: "2026-01-01T00:00:00.000Z",
    ...members,
  };
}
/**
 * The quoting post is by the followed friend, so when such an item is dropped, the quoted record
 * is the cause and not the outer author.
 */
function quoting(uri: string, record: object): PostView {
  const embed = { $type: "app.bsky.embed.record#view", record } as PostView["embed"];
  return post(uri, friend, { embed });
}
function item(itemPost: FeedViewPost["post"], members: Partial<FeedViewPost> = {}): FeedViewPost {
  return { post: itemPost, ...members };
}
/**
 * Root defaults to the parent's author, and the grandparent is left undefined unless given. The
 * root URI is derived from the reply's own URI, so two replies never share a thread here and
 * deduplication can't remove one of them by accident.
 */
function reply(
  uri: string,
  author: ProfileViewBasic,
  parent: ProfileViewBasic,
  root = parent,
  grandparentAuthor?: ProfileViewBasic,
): FeedViewPost {
  return item(post(uri, author), {
    reply: { root: post(`${uri}-root`, root), parent: post(`${uri}-parent`, parent), grandparentAuthor },
  });
}
/**
 * Copies the item and keeps its reply field, so a reposted reply is both a repost and a reply. The
 * tests rely on that to show which of the two rules wins.
 */
function reposted(original: FeedViewPost): FeedViewPost {
  const reason = { $type: "app.bsky.feed.defs#reasonRepost", by: friend, indexedAt: "" } as const;
  return { ...original, reason };
}
const hideDecision = { visibility: "hide" } as LabelDecision;
const uris = ({ feed }: { feed: FeedViewPost[] }) => feed.map((left) => left.post.uri);

describe("the home timeline", () => {
  const follow = (feed: FeedViewPost[], view: object = {}, keepFlags = {}) => {
    const record = { $type: "app.bsky.actor.defs#feedViewPref", feed: "home", ...view } as const;
    // No labels or labelers matter here, so the one view record is the sole preference. The keep
    // flags default to an empty object, which hides nothing.
    return uris(filterFollowingFeed({ feed, cursor: "next" }, me, new Preferences([record], []), keepFlags));
  };

  it("shows replies only within conversations that the reader knows", () => {
    const feed = [
      item(post("plain", stranger)),
      reply("friend to stranger", friend, stranger),
      reply("friend to themselves", friend, friend, stranger),
      reply("friend to me", friend, me),
      reply("friend under a known root", friend, stranger, friend),
      reply("friend under a known grandparent", friend, stranger, stranger, me),
      reply("stranger to friend", stranger, friend),
    ];
    // The first reply falls out because its parent and root are both by a stranger. The last falls
    // out although it answers a friend, because its own author isn't followed. "plain" is by a
    // stranger too, but the rule applies to replies alone.
    expect(follow(feed)).toEqual([
      "plain",
      "friend to themselves",
      "friend to me",
      "friend under a known root",
      "friend under a known grandparent",
    ]);
    // Without a current user there is nobody whose follows could be checked, so all seven items
    // pass, including the two replies dropped above.
    const signedOut = filterFollowingFeed({ feed, cursor: null }, null, new Preferences([], []), {});
    expect(signedOut.feed).toHaveLength(feed.length);
  });

  it("leaves out the kinds that the account switched off", () => {
    const feed = [
      reply("reply", friend, me),
      reposted(reply("reposted reply", friend, me)),
      item(quoting("quote", { $type: "app.bsky.embed.record#viewRecord", author: friend })),
    ];
    // Hiding replies takes the plain reply but leaves the reposted one, which counts as a repost.
    // The next two lines show the same item going with reposts and staying when quotes are hidden.
    expect(follow(feed, { hideReplies: true })).toEqual(["reposted reply", "quote"]);
    expect(follow(feed, { hideReposts: true })).toEqual(["reply", "quote"]);
    expect(follow(feed, { hideQuotePosts: true })).toEqual(["reply", "reposted reply"]);
  });
});

describe("custom feeds", () => {
  // The viewer state alone decides the outcome: with blockedBy set the block concerns the reader,
  // while an empty viewer means that it lies between other accounts.
  const blockedQuote = (viewer: Viewer) => ({
    $type: "app.bsky.embed.record#viewBlocked",
    uri: "at://blocked",
    blocked: true,
    author: { did: "x", viewer },
  });

  // Each row holds a name, one candidate and whether it stays. The two media label rows differ
  // only in the labeler: with one, the hide decision removes the post; without one, the post
  // stays.
  it.each<[string, FeedViewPost, boolean]>([
    ["an ordinary post", item(post("p", stranger)), true],
    [
      "a post that is gone",
      item({ $type: "app.bsky.feed.defs#notFoundPost", uri: "p", notFound: true }),
      false,
    ],
    [
      "a quote of somebody who blocks the reader",
      item(quoting("p", blockedQuote({ blockedBy: true }))),
      false,
    ],
    ["a quote blocked between others", item(quoting("p", blockedQuote({}))), true],
    ["a muted author", item(post("p", muted)), false],
    ["a reply to a muted author", reply("p", friend, muted), false],
    ["a muted word", item(post("p", friend, { viewer: { hasMutedWord: true } })), false],
    [
      "a quoted muted author",
      item(quoting("p", { $type: "app.bsky.embed.record#viewRecord", author: muted })),
      false,
    ],
    ["a hidden post", item(post("p", friend, { viewer: { isHidden: true } })), false],
    [
      "a hidden quote",
      item(quoting("p", { $type: "app.bsky.embed.record#viewRecord", isHidden: true })),
      false,
    ],
    ["a label set to hide", item(post("p", friend, { contentLabel: hideDecision })), false],
    ["a badge set to hide", item(post("p", friend, { badgeLabels: [hideDecision] })), false],
    [
      "media with a label set to hide",
      item(post("p", friend, { mediaLabel: { ...hideDecision, labeler: {} as LabelerView } })),
      false,
    ],
    ["media with a built-in label", item(post("p", friend, { mediaLabel: hideDecision })), true],
    ["a quoted feed", item(quoting("p", { $type: "app.bsky.feed.defs#generatorView", uri: "f" })), true],
    ["a post that a plugin hides", item(post("by plugin", friend)), false],
    ["a post that a plugin keeps", item(post("kept by plugin", friend)), true],
  ])("%s", (_name, candidate, stays) => {
    // Flags are looked up by post URI. The other rows use the URI "p", which has no entry, so this
    // filter lets them through and their own rule decides.
    const keepFlags = { "by plugin": false, "kept by plugin": true };
    const filtered = filterAlgorithmicFeed({ feed: [candidate], cursor: "next" }, true, keepFlags);
    // Comparing the whole result also checks that the cursor is passed on when the page ends up
    // empty.
    expect(filtered).toEqual({ feed: stays ? [candidate] : [], cursor: "next" });
  });

  it("honours accounts that don't want to be seen signed out", () => {
    const feed = [
      item(post("shy", shy)),
      item(quoting("quotes shy", { $type: "app.bsky.embed.record#viewRecord", author: shy })),
      item(post("open", friend)),
    ];
    // Signed out, the author's wish counts both for their own post and for a friend's post that
    // quotes them, so one item of three is left. Signed in, the profile keeps all three.
    expect(uris(filterAlgorithmicFeed({ feed, cursor: null }, false, {}))).toEqual(["open"]);
    expect(uris(filterAuthorFeed({ feed, cursor: null }, false))).toEqual(["open"]);
    expect(uris(filterAuthorFeed({ feed, cursor: null }, true))).toHaveLength(3);
  });
});

it("shows a thread once, save for reposts on a profile", () => {
  const root = post("root", friend);
  const inThread = (uri: string) => item(post(uri, friend), { reply: { root, parent: root } });
  // Four items share one root. The custom feed keeps the first and drops the rest, reposts
  // included. The profile drops just "a", because "b" and "c" are reposts and skip the thread
  // check.
  const feed = [item(root), inThread("a"), reposted(inThread("b")), reposted(inThread("c"))];
  expect(uris(filterAlgorithmicFeed({ feed, cursor: null }, true, {}))).toEqual(["root"]);
  expect(uris(filterAuthorFeed({ feed, cursor: null }, true))).toEqual(["root", "b", "c"]);
});

it("keeps muted posts among the bookmarks, and drops those that are gone", () => {
  // The muted author is no reason to drop a bookmark, whereas the unavailable post has nothing
  // left to show.
  const feed = [item(post("muted", muted)), item({ $type: "__unavailablePost", uri: "gone" })];
  expect(uris(filterBookmarksFeed({ feed, cursor: null }))).toEqual(["muted"]);
});
