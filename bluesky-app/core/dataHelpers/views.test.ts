/*
 * Exercises the data helpers, and moveToCdn, on hand-built views. The builders derive a post's URI
 * and cid from a short name, so two calls with the same name describe the same post, and
 * assertions can compare names instead of whole objects. The cases go from names and addresses
 * through posts, quotes, feeds and threads to notifications.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import {
  addFeedItemToFeed,
  buildProfileFromRecord,
  canReplyToPost,
  createEmbedFromPost,
  createNotFoundPost,
  embedViewRecordToPostView,
  getDisplayName,
  getImagesFromPost,
  getMutedQuote,
  getPostLabels,
  getPostsFromFeed,
  getPostsFromPostThread,
  getPostUrisFromNotifications,
  getQuotedPost,
  getThreadgateAllowSettings,
  isMutedPost,
  markBlockedQuoteNotFound,
  parseUri,
  pinPostInFeed,
  replaceBlockedQuote,
  replaceTopParent,
  transformNestedQuotes,
  transformQuote,
  unpinPostInFeed,
} from "../dataHelpers.ts";
import type { FeedViewPost, NotificationView, PostView, QuotedRecordView, ThreadViewPost } from "../wire.ts";
import { moveToCdn } from "./images.ts";

const author = { did: "did:plc:a", handle: "a.example" };
const PIN = { $type: "app.bsky.feed.defs#reasonPin" } as const;

/**
 * The name serves as record key, cid and text alike. Overrides are spread last, so a test can
 * replace any default member.
 */
function makePost(name: string, members: Partial<PostView> = {}): PostView {
  return {
    $type: "app.bsky.feed.defs#postView",
    uri: `at://did:plc:a/app.bsky.feed.post/${name}`,
    cid: name,
    author,
    record: { $type: "app.bsky.feed.post", text: name, createdAt: "2026-01-01T00:00:00.000Z" },
    indexedAt: "2026-01-01T00:00:00.000Z",
    ...members,
  };
}
/** A post view that quotes `quoted`. */
function quoting(name: string, quoted: PostView | object, media = false): PostView {
  // A post view has a record member and must first become an embed; a placeholder or feed view has
  // none here and is embedded as it stands.
  const record = "record" in quoted ? createEmbedFromPost(quoted as PostView) : quoted;
  const view = { $type: "app.bsky.embed.record#view", record };
  // With media the quoted record lies one level deeper, at embed.record.record instead of
  // embed.record, so tests that pass true cover the second path.
  const embed = media
    ? { $type: "app.bsky.embed.recordWithMedia#view", media: { $type: "x" }, record: { record } }
    : view;
  return makePost(name, { embed: embed as PostView["embed"] });
}
/**
 * Shares its URI with makePost of the same name, which is how a full post is later matched to the
 * block it replaces.
 */
const blocked = (name: string) => ({
  $type: "app.bsky.embed.record#viewBlocked",
  uri: makePost(name).uri,
  blocked: true,
  author: { did: "did:plc:a" },
});

afterEach(() => vi.restoreAllMocks());

describe("names and addresses", () => {
  // A display name that consists only of a check mark ends up empty and does not fall back to the
  // handle; the handle is shown only where no display name is given. The two reserved handles get
  // fixed texts instead.
  it.each([
    [{ handle: "a.example", displayName: "✅ Ann ✔" }, "Ann"],
    [{ handle: "a.example", displayName: "✔" }, ""],
    [{ handle: "a.example", displayName: "A\u202Enn \u200B  B" }, "Ann B"],
    [{ handle: "missing.invalid" }, "Deleted Account"],
    [{ handle: "handle.invalid", displayName: "" }, "Invalid Handle"],
    [{ handle: "a.example" }, "a.example"],
  ])("shows %j as %j", (profile, name) => expect(getDisplayName(profile)).toBe(name));

  it("reads a URI that stops after the account", () => {
    expect(parseUri("at://did:plc:a")).toEqual({ repo: "did:plc:a", collection: undefined, rkey: undefined });
  });

  it("moves only the network's own images to another CDN", () => {
    // Only the origin is exchanged: path, query and fragment must come through unchanged.
    const move = (url: string) => moveToCdn(url, "https://cdn.network.example", "http://localhost:81");
    expect(move("https://cdn.network.example/img/a?b#c")).toBe("http://localhost:81/img/a?b#c");
    // A foreign host, a string that is no URL and an empty string all come back as they were,
    // without an exception.
    for (const url of ["https://other.example/img/a", "blob", ""]) expect(move(url)).toBe(url);
  });

  it("builds a profile without images from an account without a record", () => {
    const profile = buildProfileFromRecord({ ...author, record: null });
    expect(profile).toMatchObject({ ...author, labels: [], isPartial: true });
    expect(profile.avatar).toBeUndefined();
  });
});

describe("posts and what stands in their place", () => {
  it("gives the empty answer for placeholders and quoted feeds", () => {
    const gone = createNotFoundPost("at://x/app.bsky.feed.post/1");
    expect([getImagesFromPost(gone), getQuotedPost(gone), getPostLabels(gone)]).toEqual([[], null, []]);
    expect([isMutedPost(gone), canReplyToPost(gone), getMutedQuote(gone)]).toEqual([false, false, null]);
    // A quoted feed generator is a quote without being a post, so the muted answer is false here,
    // whereas the placeholder above, which quotes nothing, gives null.
    const feed = quoting("1", { $type: "app.bsky.feed.defs#generatorView", uri: "at://x" });
    expect(getMutedQuote(feed)).toBe(false);
    expect(getPostLabels(getQuotedPost(feed) as QuotedRecordView)).toEqual([]);
  });

  it("tells who may reply", () => {
    const settings = (allow?: object[]) =>
      getThreadgateAllowSettings(
        makePost("1", {
          threadgate: {
            record: { allow },
            lists: [{ uri: "at://list" }],
          } as unknown as PostView["threadgate"],
        }),
      );
    expect(getThreadgateAllowSettings(makePost("1"))).toEqual({ type: "everybody" });
    expect(settings()).toEqual({ type: "everybody" });
    expect(settings([])).toEqual({ type: "nobody" });
    const rule = (name: string, list?: string) => ({ $type: `app.bsky.feed.threadgate#${name}`, list });
    expect(
      settings([
        rule("mentionRule"),
        rule("listRule", "at://list"),
        rule("listRule", "at://other"),
        rule("x"),
      ]),
    ).toEqual([
      { type: "mention" },
      { type: "list", list: { uri: "at://list" } },
      { type: "list", list: null },
      { type: "unknown" },
    ]);
  });
});

describe("quotes", () => {
  it("survive the way into an embed and back", () => {
    // Post 1 quotes 2 with media and 2 quotes 3, so the round trip has to preserve a quote inside
    // the quote.
    const inner = quoting("2", makePost("3"));
    const quoted = getQuotedPost(quoting("1", inner, true)) as QuotedRecordView;
    // The converted view carries no $type, so it is taken off the expected value before comparing.
    const { $type: _, ...plain } = inner;
    expect(embedViewRecordToPostView(quoted)).toEqual(plain);
    // getQuotedPost accepts a quoted record as well as a post, which lets callers walk down nested
    // quotes step by step.
    expect(getQuotedPost(quoted)?.$type).toBe("app.bsky.embed.record#viewRecord");
  });

  it("are changed at two levels, and an unchanged post stays the same object", () => {
    const post = quoting("1", quoting("2", makePost("3")), true);
    // toBe compares identity: a callback that returns its quote unchanged must not cause a copy.
    expect(transformQuote(post, (quote) => quote)).toBe(post);
    const changed = transformNestedQuotes(post, (quote) => ({ ...quote, isHidden: true }) as typeof quote);
    const outer = getQuotedPost(changed) as QuotedRecordView;
    expect([outer.isHidden, (getQuotedPost(outer) as QuotedRecordView).isHidden]).toEqual([true, true]);
    // The change has to be made on copies, leaving the post that was passed in untouched.
    expect(getQuotedPost(post)).not.toHaveProperty("isHidden");
  });

  it("are put in place of a block at any depth, and nothing else changes", () => {
    // The block sits two levels down, in the quote of a quote. The null like checks that null
    // members survive the replacement as null.
    const post = {
      ...quoting("1", quoting("2", blocked("3"))),
      viewer: { like: null } as unknown as PostView["viewer"],
    };
    const full = createEmbedFromPost(makePost("3")) as QuotedRecordView;
    const replaced = replaceBlockedQuote(post, full);
    // The very object passed in must stand in the block's place, not a copy of it.
    expect(getQuotedPost(getQuotedPost(replaced) as QuotedRecordView)).toBe(full);
    expect(replaced.viewer).toEqual({ like: null });
    const gone = getQuotedPost(getQuotedPost(markBlockedQuoteNotFound(post, full.uri)) as QuotedRecordView);
    expect(gone).toMatchObject({ $type: "app.bsky.embed.record#viewNotFound", uri: full.uri });
  });
});

describe("feeds", () => {
  const item = (name: string, rest: Partial<FeedViewPost> = {}): FeedViewPost => ({
    post: makePost(name),
    ...rest,
  });
  // Writes a feed as short strings: the cid, or "?" for a placeholder without one, followed by "*"
  // if the item has a reason, which in these feeds means that it is pinned.
  const names = (feed: readonly FeedViewPost[]) =>
    feed.map(({ post, reason }) => ("cid" in post ? post.cid : "?") + (reason ? "*" : ""));

  it("put a new pin first and take the old one's mark", () => {
    // Pinning 3 moves it from the end to the front instead of listing it twice, and 1 loses its
    // mark. Unpinning 1 leaves it where it is, unpinning the unpinned 2 changes nothing, and a new
    // item goes in behind the pin.
    const feed = [item("1", { reason: PIN }), item("2"), item("3")];
    expect(names(pinPostInFeed(feed, makePost("3")))).toEqual(["3*", "1", "2"]);
    expect(names(unpinPostInFeed(feed, makePost("1")))).toEqual(["1", "2", "3"]);
    expect(unpinPostInFeed(feed, makePost("2"))).toEqual(feed);
    expect(names(addFeedItemToFeed(item("4"), feed))).toEqual(["1*", "4", "2", "3"]);
  });

  it("name every post once, the answered ones included", () => {
    const parent = makePost("1");
    // The root is a placeholder and must be left out. The parent is also a feed item of its own,
    // yet is named once, at its first appearance after the reply.
    const reply = { root: createNotFoundPost("at://gone"), parent };
    const posts = getPostsFromFeed({ feed: [item("2", { reply }), item("1")] });
    expect(posts.map((post) => post.uri)).toEqual([makePost("2").uri, parent.uri]);
  });
});

describe("threads", () => {
  it("list their posts from the own one up and down", () => {
    const node = (name: string, rest: Partial<ThreadViewPost> = {}): ThreadViewPost => ({
      post: makePost(name),
      ...rest,
    });
    const top = node("top");
    // The last reply repeats the thread's own post, so the list below also proves that duplicates
    // are dropped by URI; the not-found reply contributes nothing.
    const thread = node("own", {
      parent: node("parent", { parent: top }),
      replies: [node("a", { replies: [node("b")] }), createNotFoundPost("at://gone"), node("own")],
    });
    expect(getPostsFromPostThread(thread).map((post) => post.cid)).toEqual([
      "own",
      "top",
      "parent",
      "a",
      "b",
    ]);
    // Only the topmost node is exchanged, so "parent" stays and "new" takes the place of "top".
    // This changes the nodes of the given thread in place, so the list of the old thread has to be
    // checked first.
    const replaced = replaceTopParent(thread, node("new"));
    expect(getPostsFromPostThread(replaced).map((post) => post.cid)).toEqual([
      "own",
      "new",
      "parent",
      "a",
      "b",
    ]);
    // A thread without a parent has nothing to replace and is refused with an error.
    expect(() => replaceTopParent(top, undefined)).toThrow("No parent found");
  });
});

describe("notifications", () => {
  it("name the posts to load, each once", () => {
    const notification = (reason: string, members: object) =>
      ({ reason, uri: `at://${reason}`, record: {}, ...members }) as unknown as NotificationView;
    const reply = { parent: { uri: "at://parent" }, root: { uri: "at://root" } };
    // Two likes of one post yield a single URI. A reply yields itself, its parent and its root, a
    // like via a repost yields the post named in its record and not the repost, and a follow
    // yields nothing.
    expect(
      getPostUrisFromNotifications([
        notification("like", { reasonSubject: "at://mine" }),
        notification("like", { reasonSubject: "at://mine" }),
        notification("reply", { reasonSubject: "at://mine", record: { reply } }),
        notification("like-via-repost", {
          reasonSubject: "at://repost",
          record: { subject: { uri: "at://other" } },
        }),
        notification("follow", {}),
      ]),
    ).toEqual(["at://mine", "at://reply", "at://parent", "at://root", "at://other"]);
  });
});
