import { describe, expect, it, vi } from "vitest";
import { createEmbedFromPost } from "../../core/dataHelpers.ts";
import { Signal } from "../../core/signals.ts";
import type {
  ConvoView,
  FeedGeneratorView,
  FeedViewPost,
  HiddenReplyItem,
  MessageView,
  NotificationView,
  PostView,
  ThreadNode,
} from "../../core/wire.ts";
import { makePost, makeProfile, postUri } from "../requests/fixture.ts";
import type { DraftMedia } from "./drafts.ts";
import { setUpDerived } from "./fixture.ts";

const me = makeProfile("did:plc:me");
const names = (feed: readonly { post: { uri: string } }[] | undefined) =>
  feed?.map(({ post }) => post.uri.replace(/at:\/\/did:plc:(.*)\/app.bsky.feed.post/, "$1"));
const asView = (post: PostView) => ({ ...post, $type: "app.bsky.feed.defs#postView" as const });

describe("feeds", () => {
  it("follow the rules of the home timeline or those of other feeds", () => {
    const { derived, dataStore, hiddenFeedItemsStore } = setUpDerived();
    const root = makePost("root/1");
    const reply = makePost("b/2");
    const plain = makePost("a/1");
    const unwanted = makePost("a/2");
    dataStore.$currentUser.set(me);
    dataStore.setPosts([root, reply, plain, unwanted]);
    const feed: FeedViewPost[] = [
      { post: reply, reply: { root: asView(root), parent: asView(root) }, feedContext: "context" },
      { post: makePost("a/unknown") },
      { post: plain },
      { post: unwanted },
    ];
    for (const uri of ["following", "at://feed"]) {
      dataStore.$feeds.set(uri, { feed, cursor: "next" });
      hiddenFeedItemsStore.replace(uri, { [unwanted.uri]: false });
    }
    hiddenFeedItemsStore.replace("at://other", { [plain.uri]: false });
    // The timeline leaves out replies of accounts that the reader doesn't follow.
    expect(names(derived.$hydratedFeeds.get("following")?.feed)).toEqual(["a/1"]);
    const other = derived.$hydratedFeeds.get("at://feed");
    expect(names(other?.feed)).toEqual(["b/2", "a/1"]);
    expect(other).toMatchObject({ cursor: "next", feed: [{ feedContext: "context", reply: { root } }, {}] });
  });

  it("keep reposts and the pinned post out of a profile's replies", () => {
    const { derived, dataStore, patchStore } = setUpDerived();
    const root = makePost("root/1");
    const reply = makePost("a/1");
    const reposted = makePost("b/1");
    const own = makePost("a/2");
    dataStore.setPosts([root, reply, reposted, own]);
    const answered = { root: asView(root), parent: asView(root) };
    const by = makeProfile("did:plc:a");
    const reason = { $type: "app.bsky.feed.defs#reasonRepost" as const, by, indexedAt: "" };
    const feed: FeedViewPost[] = [
      { post: own },
      { post: reposted, reply: answered, reason },
      { post: reply, reply: answered },
    ];
    dataStore.$authorFeeds.set("did:plc:a-posts", { feed, cursor: null });
    dataStore.$authorFeeds.set("did:plc:a-replies", { feed, cursor: null });
    patchStore.addAuthorFeedPatch("did:plc:a-posts", { type: "pinPost", post: reply });
    expect(names(derived.$hydratedAuthorFeeds.get("did:plc:a-posts")?.feed)).toEqual(["a/1", "a/2", "b/1"]);
    expect(names(derived.$hydratedAuthorFeeds.get("did:plc:a-replies")?.feed)).toEqual(["a/1"]);
  });

  it("say whom a reply answers where its thread isn't shown", () => {
    const { derived, dataStore } = setUpDerived();
    const reply = makePost("b/1", { parent: "a/1" });
    const posts = [reply, makePost("c/unknown")];
    dataStore.setPosts([makePost("a/1"), reply]);
    dataStore.$postSearchResultsTop.set({ posts, cursor: "next" });
    dataStore.$hashtagFeeds.set("cats-top", { posts, cursor: null });
    dataStore.$bookmarks.set({
      bookmarks: posts.map((post) => ({ item: post, subject: { uri: post.uri, cid: post.cid } })),
      cursor: null,
    });
    const expected = { uri: reply.uri, parentAuthor: { did: "did:plc:a" } };
    expect(derived.$postSearchResultsTop.get()).toMatchObject([expected]);
    expect(derived.$postSearchCursorTop.get()).toBe("next");
    expect(derived.$hydratedHashtagFeeds.get("cats-top")?.feed).toMatchObject([{ post: expected }]);
    expect(derived.$hydratedBookmarks.get()?.feed).toMatchObject([{ post: expected }]);
  });

  it("give home tabs their titles", () => {
    const { derived, dataStore } = setUpDerived();
    const generator = { uri: "at://cats", displayName: "Cats" } as FeedGeneratorView;
    dataStore.setPinnedItems([
      { type: "timeline", data: { uri: "following", displayName: "Home" } },
      { type: "feed", data: generator },
    ]);
    dataStore.$feedGenerators.set(generator.uri, { ...generator, displayName: "More cats" });
    expect(derived.$hydratedPinnedItems.get()).toMatchObject([
      { type: "timeline", uri: "following", displayName: "Following" },
      { type: "feed", uri: generator.uri, displayName: "More cats", data: { displayName: "More cats" } },
    ]);
  });
});

describe("a thread", () => {
  it("waits for the replies that the network sets aside, and marks them here alone", () => {
    const { derived, dataStore } = setUpDerived();
    const focus = makePost("a/1");
    const shown = makePost("b/1");
    const setAside = makePost("c/1");
    const parent = makePost("d/1");
    const blocked = { blocked: true, author: { did: "did:plc:x" } } as const;
    const blockedReply = {
      ...blocked,
      $type: "app.bsky.feed.defs#blockedPost",
      uri: postUri("x/1"),
    } as const;
    const gone = { ...blockedReply, uri: postUri("x/gone") };
    const node = (post: PostView, rest: object = {}): ThreadNode => ({
      $type: "app.bsky.feed.defs#threadViewPost",
      post,
      ...rest,
    });
    dataStore.setPosts([focus, shown, setAside, parent]);
    dataStore.$unavailablePosts.set(gone.uri, { $type: "__unavailablePost", uri: gone.uri });
    dataStore.$postThreads.set(
      focus.uri,
      node(focus, {
        parent: node(parent, { parent: gone }),
        replies: [node(shown), node(makePost("e/unknown")), node(setAside), blockedReply],
      }),
    );
    expect(derived.$hydratedPostThreads.get(focus.uri)).toBeNull();
    dataStore.$postThreadOthers.set(focus.uri, [{ uri: setAside.uri, depth: 1 } as HiddenReplyItem]);
    expect(derived.$hydratedPostThreads.get(focus.uri)).toEqual({
      post: focus,
      parent: {
        $type: "app.bsky.feed.defs#threadViewPost",
        post: parent,
        parent: { $type: "__unavailablePost", uri: gone.uri },
      },
      replies: [{ post: shown }, { post: { ...setAside, isHidden: true } }, blockedReply],
    });
    expect(derived.$hydratedPosts.get(setAside.uri)).toBe(setAside);
  });
});

describe("notifications", () => {
  const notification = (reason: string, members: object = {}): NotificationView => ({
    uri: postUri("a/1"),
    cid: "cid",
    author: makeProfile("did:plc:a"),
    reason,
    record: {},
    isRead: true,
    indexedAt: "2026-01-02T00:00:00.000Z",
    ...members,
  });

  it("bring the posts that they are about", () => {
    const { derived, dataStore } = setUpDerived();
    const [own, answer] = [makePost("me/1"), makePost("a/1", { parent: "me/1" })];
    dataStore.setPosts([own, answer]);
    const generatorUri = "at://did:plc:me/app.bsky.feed.generator/cats";
    const page = [
      notification("like", { reasonSubject: own.uri }),
      notification("like", { reasonSubject: "at://gone" }),
      notification("like", { reasonSubject: generatorUri }),
      notification("like-via-repost", {
        reasonSubject: "at://repost",
        record: { subject: { uri: own.uri } },
      }),
      notification("reply", { record: answer.record }),
      notification("subscribed-post"),
    ];
    dataStore.$notifications.set({ notifications: page, cursor: null });
    const shown = derived.$notifications.get();
    expect(shown).toMatchObject([
      { subject: own },
      { subject: { $type: "__unavailablePost", uri: "at://gone" } },
      { reason: "feedgen-like", reasonSubject: generatorUri },
      { subject: own },
      { post: answer, parentPost: own },
      { reasonSubject: answer },
    ]);
    expect(shown?.[2]).not.toHaveProperty("subject");
    expect(derived.$mentionNotifications.get()).toBeNull();
  });

  it("are new since the last look, and silent for whom the reader has just muted", () => {
    const { derived, dataStore, patchStore } = setUpDerived();
    const friend = makeProfile("did:plc:friend", { viewer: { muted: true, following: "at://follow" } });
    dataStore.setProfiles([makeProfile("did:plc:a"), friend]);
    dataStore.$notifications.set({
      notifications: [
        notification("follow"),
        notification("follow", { author: friend, indexedAt: "2026-01-01T00:00:00Z" }),
      ],
      cursor: null,
    });
    dataStore.$notificationsLastSeenAt.set("2026-01-01T12:00:00.000Z");
    expect(derived.$notifications.get()).toMatchObject([{ isRead: false }, { isRead: true }]);
    patchStore.addProfilePatch("did:plc:a", { type: "muteProfile" });
    expect(derived.$notifications.get()?.map(({ author }) => author.did)).toEqual([friend.did]);
    expect(derived.$isMutePending.get("did:plc:a")).toBe(true);
    expect(derived.$isFollowPending.get("did:plc:a")).toBe(false);
  });

  it("stand without those that can't be read", () => {
    const { derived, dataStore } = setUpDerived();
    vi.spyOn(console, "error").mockImplementation(() => {});
    const malformed = [notification("like", { reasonSubject: 7 }), notification("follow", { author: null })];
    dataStore.$notifications.set({ notifications: [...malformed, notification("follow")], cursor: null });
    expect(derived.$notifications.get()).toMatchObject([{ reason: "follow", author: { did: "did:plc:a" } }]);
  });
});

describe("conversations", () => {
  const message = (id: string, members: Partial<MessageView> = {}): MessageView & { $type: string } => ({
    $type: "chat.bsky.convo.defs#messageView",
    id,
    rev: id,
    text: id,
    sender: { did: "did:plc:a" },
    sentAt: "2026-01-01T00:00:00.000Z",
    ...members,
  });
  const convo = (id: string, members: Partial<ConvoView> = {}): ConvoView => ({
    id,
    rev: "1",
    members: [me, makeProfile("did:plc:a")],
    muted: false,
    unreadCount: 0,
    ...members,
  });
  const group = { $type: "chat.bsky.convo.defs#groupConvo" } as ConvoView["kind"];
  const sentAt = (time: string) => ({
    lastMessage: message("m", { sentAt: time }) as ConvoView["lastMessage"],
  });

  it("are listed newest first, without those that were refused", () => {
    const { derived, dataStore } = setUpDerived();
    const request = convo("request", { status: "request" });
    const convos = [
      convo("silent"),
      request,
      convo("old", sentAt("2026-01-01T00:00:00Z")),
      convo("same", sentAt("2026-01-01T00:00:00.000Z")),
      convo("new", sentAt("2026-01-02T00:00:00Z")),
    ];
    for (const one of convos) dataStore.$convos.set(one.id, one);
    dataStore.$convoList.set({ convos, cursor: null });
    dataStore.$convoRequestList.set({ convos: [request], cursor: null });
    dataStore.$convos.set(request.id, null);
    expect(derived.$convoList.get()?.map(({ id }) => id)).toEqual(["new", "old", "same", "silent"]);
    expect(derived.$convoRequestList.get()).toEqual([]);
  });

  it("with one person are told from groups of two", () => {
    const { derived, dataStore } = setUpDerived();
    dataStore.$convos.set("group", convo("group", { kind: group }));
    expect(derived.$convoForProfile.get("did:plc:a")).toBeNull();
    dataStore.$convos.set("direct", convo("direct"));
    expect(derived.$convoForProfile.get("did:plc:a")?.id).toBe("direct");
  });

  it("name everybody in them and leave out reactions across a block", () => {
    const { derived, dataStore } = setUpDerived();
    const blocked = makeProfile("did:plc:blocked", { viewer: { blockedBy: true } });
    const gone = makeProfile("did:plc:gone");
    const reaction = (did: string) => ({
      value: "👍",
      sender: { did },
      createdAt: "2026-01-01T00:00:00.000Z",
    });
    const messages = [
      message("m", { reactions: [reaction(blocked.did), reaction(gone.did)] }),
    ] as MessageView[];
    dataStore.setProfiles([gone]);
    dataStore.$convos.set("c", convo("c", { members: [me, blocked] }));
    dataStore.$convoMessages.set("c", { messages, cursor: null });
    expect(derived.$hydratedConvoMessages.get("c")?.messages).toMatchObject([
      { reactions: [reaction(gone.did)] },
    ]);
    expect(derived.$convoProfiles.get("c").map(({ did }) => did)).toEqual([me.did, blocked.did, gone.did]);
  });

  it("cover what is covered elsewhere: quotes, and pictures of their people", () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const { derived, dataStore } = setUpDerived();
    const label = { val: "porn", src: "did:plc:labeler", uri: "at://a", cts: "2026-01-01T00:00:00.000Z" };
    const stranger = makeProfile("did:plc:a", { labels: [label] });
    const quoting = (id: string, record: unknown) =>
      message(id, { embed: { $type: "app.bsky.embed.record#view", record } as MessageView["embed"] });
    const quote = createEmbedFromPost(makePost("a/1", { labels: [label] }));
    dataStore.$convos.set("c", convo("c", { members: [me, stranger] }));
    dataStore.$convoMemberLists.set("c", { members: [stranger], cursor: null });
    dataStore.$convoMessages.set("c", { messages: [quoting("1", quote), quoting("2", "x")], cursor: null });
    const [covered, malformed] = derived.$hydratedConvoMessages.get("c")?.messages ?? [];
    expect(covered).toMatchObject({ embed: { record: { mediaLabel: { label } } } });
    expect(malformed).toEqual(message("2"));
    const blurred = { did: stranger.did, blurLabel: { label } };
    expect(derived.$convos.get("c")?.members).toMatchObject([me, blurred]);
    expect(derived.$groupConvoMemberList.get("c")?.members).toMatchObject([blurred]);
  });
});

it("lists accounts as they are known by now", () => {
  const { derived, dataStore, patchStore } = setUpDerived();
  const known = makeProfile("did:plc:a");
  const unknown = makeProfile("did:plc:b");
  // Suggestions, for instance, come without the biography.
  dataStore.setProfiles([known]);
  const listed = { ...known, description: "Sings" };
  dataStore.$profileFollowers.set("did:plc:me", { followers: [listed, unknown], cursor: "next" });
  patchStore.addProfilePatch(known.did, { type: "followProfile" });
  expect(derived.$profileFollowers.get("did:plc:me")).toEqual({
    followers: [{ ...listed, viewer: { following: "fake following" } }, unknown],
    cursor: "next",
  });
});

it("tells which images and videos of a draft are on this device", () => {
  const media: DraftMedia = { here: { url: "blob:here" }, film: { url: null }, missing: null };
  const $media = new Signal.State(media);
  const { derived, dataStore } = setUpDerived({ draftMediaStore: { $media } });
  const image = (path: string) => ({ localRef: { path } });
  const draft = {
    posts: [
      { text: "", embedImages: ["here", "missing", "unread"].map(image), embedVideos: [image("film")] },
      { text: "Words" },
    ],
  };
  const times = { createdAt: "2026-01-01T00:00:00.000Z", updatedAt: "2026-01-01T00:00:00.000Z" };
  dataStore.$drafts.set({ drafts: [{ id: "1", draft, ...times }], cursor: null });
  expect(derived.$hydratedDrafts.get()?.drafts[0]?.posts).toEqual([
    {
      text: "",
      embedImages: [
        { ...image("here"), exists: true, previewUrl: "blob:here" },
        { ...image("missing"), exists: false, previewUrl: null },
        { ...image("unread"), exists: false, previewUrl: null },
      ],
      embedVideos: [{ ...image("film"), exists: true }],
    },
    { text: "Words" },
  ]);
});
