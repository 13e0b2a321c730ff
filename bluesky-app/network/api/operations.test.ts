/*
 * Checks the outgoing side of the API, one table row for each call: which method it asks for,
 * through which proxy, with or without labelers, and whether the request fits its schema. The
 * constants below are the arguments that the rows share. One test body runs every row on a fresh
 * connection with a stubbed answer and then looks at the request that was recorded. What the
 * operations make of their answers isn't checked here, so a new operation needs a row for its
 * request and tests elsewhere for its result.
 */
import { expect, test } from "vitest";
import type { Api } from "../api.ts";
import { OAUTH_SCOPES } from "../oauth/oauthScopes.ts";
import { ANA, connect, faultOf } from "./testKit.ts";

/**
 * Filled up with 2 because the identifiers of `did:plc` are written in base32, which has no 0, 1,
 * 8 or 9.
 */
const BEN = "did:plc:ben2222222222222222222222";
const LABELER = "did:plc:lab2222222222222222222222";
const CID = "bafyreidfayvfuwqa7qlnopdjiqrxzs6blmoeu4rujcjtnci5beludirz2a";
/**
 * A post by somebody else, with the signed-in account's own like and repost of it under `viewer`.
 * The rows that delete these get nothing but the post, so the URIs of the records to delete have
 * to be in here. Those that create a like, a repost or a bookmark get the same object with its
 * `uri` and `cid`.
 */
const post = {
  uri: `at://${BEN}/app.bsky.feed.post/3kpost2222222`,
  cid: CID,
  viewer: {
    like: `at://${ANA}/app.bsky.feed.like/3klike2222222`,
    repost: `at://${ANA}/app.bsky.feed.repost/3krepost22222`,
  },
};
/**
 * Serves following and blocking as well as their undoing: the `did` says whom a new record is
 * about, and the URIs under `viewer` name the records that the deleting rows remove.
 */
const profile = {
  did: BEN,
  viewer: {
    following: `at://${ANA}/app.bsky.graph.follow/3kfollow22222`,
    blocking: `at://${ANA}/app.bsky.graph.block/3kblock222222`,
  },
};
/**
 * One row hands this over twice in a list, which is still far below the 50 that fit into one
 * request.
 */
const feed = `at://${BEN}/app.bsky.feed.generator/cats`;
const list = `at://${BEN}/app.bsky.graph.list/3klist2222222`;
/**
 * Used for creating and for putting. The creating row passes no key of its own, so there is no
 * earlier try to look for and the record is sent at once, without a lookup that would count as a
 * second request.
 */
const listRecord = {
  name: "Cats",
  purpose: "app.bsky.graph.defs#curatelist",
  createdAt: "2026-01-02T03:04:05.678Z",
};
const draft = { posts: [{ text: "Later" }] };
/**
 * With a single labeler the header is just its DID. Several would be joined by commas, and the
 * network's own would get `;redact` added, so the comparison at the end holds only for a list like
 * this one.
 */
const labelers = [LABELER];
/**
 * Without `as const` the platform would widen to `string` in this object and no longer fit a
 * parameter that takes certain words only. The `serviceDid` comes back in the proxy that both push
 * rows expect, followed by `#bsky_notif`.
 */
const push = { serviceDid: "did:web:push.example.com", token: "t", platform: "web" as const, appId: "a" };

/**
 * The first three are short names that the test translates; any other string is the expected
 * header itself, for services that depend on the call's arguments, such as a feed generator or a
 * labeler. The intersection with `{}` keeps the three words as suggestions in an editor, as a
 * plain `string` would swallow them.
 */
type Proxy = "app view" | "chat" | "none" | (string & {});
/** Operation, method, proxy, whether it passes on labelers, and the call. */
const operations: [string, Proxy, boolean, (api: Api) => Promise<unknown>][] = [
  ["com.atproto.repo.createRecord", "none", false, (api) => api.createLikeRecord(post)],
  ["com.atproto.repo.deleteRecord", "none", false, (api) => api.deleteLikeRecord(post)],
  ["com.atproto.repo.createRecord", "none", false, (api) => api.createRepostRecord(post)],
  ["com.atproto.repo.deleteRecord", "none", false, (api) => api.deleteRepostRecord(post)],
  ["com.atproto.repo.createRecord", "none", false, (api) => api.createFollowRecord(profile)],
  ["com.atproto.repo.deleteRecord", "none", false, (api) => api.deleteFollowRecord(profile)],
  ["com.atproto.repo.createRecord", "none", false, (api) => api.createListItemRecord(list, BEN)],
  [
    "com.atproto.repo.deleteRecord",
    "none",
    false,
    (api) => api.deleteListItemRecord(`at://${ANA}/app.bsky.graph.listitem/3kitem2222222`),
  ],
  ["com.atproto.repo.createRecord", "none", false, (api) => api.blockActor(profile)],
  ["com.atproto.repo.deleteRecord", "none", false, (api) => api.unblockActor(profile)],
  ["com.atproto.repo.createRecord", "none", false, (api) => api.blockModList(list)],
  [
    "com.atproto.repo.deleteRecord",
    "none",
    false,
    (api) => api.unblockModList(`at://${ANA}/app.bsky.graph.listblock/3klb222222222`),
  ],
  ["com.atproto.repo.createRecord", "none", false, (api) => api.createListRecord(listRecord)],
  ["com.atproto.repo.putRecord", "none", false, (api) => api.putListRecord("3klist2222222", listRecord, CID)],
  ["com.atproto.repo.putRecord", "none", false, (api) => api.putProfileRecord({ displayName: "Ana" })],
  [
    "com.atproto.repo.deleteRecord",
    "none",
    false,
    (api) => api.deletePost({ uri: `at://${ANA}/app.bsky.feed.post/3kpost2222222` }),
  ],
  [
    "com.atproto.repo.applyWrites",
    "none",
    false,
    (api) =>
      api.applyWrites([
        {
          $type: "com.atproto.repo.applyWrites#delete",
          collection: "app.bsky.feed.post",
          rkey: "3kpost2222222",
        },
      ]),
  ],
  [
    "com.atproto.repo.uploadBlob",
    "none",
    false,
    (api) => api.uploadBlob(new Blob(["x"], { type: "image/png" })),
  ],
  ["com.atproto.repo.getRecord", "none", false, (api) => api.getProfileRecord()],
  ["com.atproto.repo.getRecord", "none", false, (api) => api.getListRecord("3klist2222222")],
  ["com.atproto.repo.getRecord", "none", false, (api) => api.getRecord(post.uri)],
  ["com.atproto.repo.listRecords", "none", false, (api) => api.getListItems({ cursor: "c" })],
  ["com.atproto.server.getSession", "none", false, (api) => api.getSession()],

  ["app.bsky.feed.getPosts", "app view", true, (api) => api.getPosts([post.uri], { labelers })],
  ["app.bsky.feed.getPostThread", "app view", true, (api) => api.getPostThread(post.uri, { labelers })],
  [
    "app.bsky.unspecced.getPostThreadOtherV2",
    "none",
    true,
    (api) => api.getPostThreadOther(post.uri, { labelers }),
  ],
  ["app.bsky.feed.getLikes", "app view", true, (api) => api.getLikes(post.uri, { labelers })],
  ["app.bsky.feed.getQuotes", "app view", true, (api) => api.getQuotes(post.uri, { labelers })],
  ["app.bsky.feed.getRepostedBy", "app view", true, (api) => api.getRepostedBy(post.uri, { labelers })],
  ["app.bsky.feed.searchPosts", "app view", true, (api) => api.searchPosts("cats & dogs", { labelers })],
  ["app.bsky.feed.getTimeline", "app view", true, (api) => api.getFollowingFeed({ labelers })],
  ["app.bsky.feed.getFeed", "app view", true, (api) => api.getFeed(feed, { labelers })],
  ["app.bsky.feed.getListFeed", "app view", true, (api) => api.getListFeed(list, { labelers })],
  ["app.bsky.feed.getAuthorFeed", "app view", true, (api) => api.getAuthorFeed(BEN, { labelers })],
  ["app.bsky.feed.getActorLikes", "app view", true, (api) => api.getActorLikes(BEN, { labelers })],
  ["app.bsky.bookmark.getBookmarks", "app view", true, (api) => api.getBookmarks({ labelers })],
  ["app.bsky.feed.getFeedGenerator", "app view", false, (api) => api.getFeedGenerator(feed)],
  ["app.bsky.feed.getFeedGenerators", "app view", false, (api) => api.getFeedGenerators([feed, feed])],
  ["app.bsky.feed.getActorFeeds", "app view", false, (api) => api.getActorFeeds(BEN)],
  [
    "app.bsky.unspecced.getPopularFeedGenerators",
    "app view",
    false,
    (api) => api.searchFeedGenerators("cats"),
  ],
  ["app.bsky.unspecced.getTrends", "app view", false, (api) => api.getTrends()],
  [
    "app.bsky.graph.getStarterPack",
    "app view",
    false,
    (api) => api.getStarterPack(`at://${BEN}/app.bsky.graph.starterpack/3kpack2222222`),
  ],
  ["app.bsky.draft.getDrafts", "app view", false, (api) => api.getDrafts({ limit: 20 })],

  ["app.bsky.actor.getProfile", "app view", true, (api) => api.getProfile(BEN, { labelers })],
  ["app.bsky.actor.getProfiles", "app view", true, (api) => api.getProfiles([BEN], { labelers })],
  ["app.bsky.actor.searchActors", "app view", true, (api) => api.searchProfiles("ben", { labelers })],
  [
    "app.bsky.actor.searchActorsTypeahead",
    "app view",
    true,
    (api) => api.searchProfilesTypeahead("be", { labelers }),
  ],
  ["app.bsky.graph.getFollowers", "app view", true, (api) => api.getFollowers(BEN, { labelers })],
  ["app.bsky.graph.getKnownFollowers", "app view", true, (api) => api.getKnownFollowers(BEN, { labelers })],
  ["app.bsky.graph.getFollows", "app view", true, (api) => api.getFollows(BEN, { labelers })],
  ["app.bsky.graph.getBlocks", "app view", true, (api) => api.getBlocks({ labelers })],
  ["app.bsky.graph.getMutes", "app view", true, (api) => api.getMutes({ labelers })],
  ["app.bsky.graph.getList", "app view", false, (api) => api.getList(list)],
  ["app.bsky.graph.getLists", "app view", false, (api) => api.getActorLists(BEN)],
  ["app.bsky.graph.getListsWithMembership", "app view", false, (api) => api.getListsWithMembership(BEN)],
  ["app.bsky.labeler.getServices", "app view", false, (api) => api.getLabelers([LABELER])],
  ["app.bsky.actor.getPreferences", "none", false, (api) => api.getPreferences()],

  ["app.bsky.bookmark.createBookmark", "app view", false, (api) => api.createBookmark(post)],
  ["app.bsky.bookmark.deleteBookmark", "app view", false, (api) => api.deleteBookmark(post)],
  ["app.bsky.draft.createDraft", "app view", false, (api) => api.createDraft(draft)],
  ["app.bsky.draft.updateDraft", "app view", false, (api) => api.updateDraft("3kdraft222222", draft)],
  ["app.bsky.draft.deleteDraft", "app view", false, (api) => api.deleteDraft("3kdraft222222")],
  ["app.bsky.graph.muteActor", "app view", false, (api) => api.muteActor(BEN)],
  ["app.bsky.graph.unmuteActor", "app view", false, (api) => api.unmuteActor(BEN)],
  ["app.bsky.graph.muteActorList", "app view", false, (api) => api.muteModList(list)],
  ["app.bsky.graph.unmuteActorList", "app view", false, (api) => api.unmuteModList(list)],
  [
    "app.bsky.notification.putActivitySubscription",
    "app view",
    false,
    (api) => api.putActivitySubscription(BEN, { post: true, reply: false }),
  ],
  [
    "app.bsky.actor.putPreferences",
    "none",
    false,
    (api) => api.updatePreferences([{ $type: "app.bsky.actor.defs#adultContentPref", enabled: false }]),
  ],
  [
    "app.bsky.feed.sendInteractions",
    "did:web:feed.example.com#bsky_fg",
    false,
    (api) =>
      api.sendInteractions(
        [{ item: post.uri, event: "app.bsky.feed.defs#interactionSeen" }],
        "did:web:feed.example.com#bsky_fg",
      ),
  ],
  [
    "com.atproto.moderation.createReport",
    `${LABELER}#atproto_labeler`,
    false,
    (api) =>
      api.createModerationReport({
        reasonType: "com.atproto.moderation.defs#reasonSpam",
        reason: "",
        subject: { $type: "com.atproto.admin.defs#repoRef", did: BEN },
        labelerDid: LABELER,
      }),
  ],

  [
    "app.bsky.notification.listNotifications",
    "app view",
    true,
    (api) => api.getNotifications({ labelers, reasons: ["like", "reply"] }),
  ],
  ["app.bsky.notification.getUnreadCount", "app view", false, (api) => api.getNumNotifications()],
  [
    "app.bsky.notification.updateSeen",
    "app view",
    false,
    (api) => api.markNotificationsAsRead("2026-01-01T00:00:00.000Z"),
  ],
  [
    "app.bsky.notification.registerPush",
    "did:web:push.example.com#bsky_notif",
    false,
    (api) => api.registerPush(push),
  ],
  [
    "app.bsky.notification.unregisterPush",
    "did:web:push.example.com#bsky_notif",
    false,
    (api) => api.unregisterPush(push),
  ],

  [
    "chat.bsky.convo.listConvos",
    "chat",
    true,
    (api) => api.listConvos({ labelers, status: "request", readState: "unread" }),
  ],
  ["chat.bsky.convo.getConvo", "chat", true, (api) => api.getConvo("3kconvo", { labelers })],
  ["chat.bsky.convo.getConvoMembers", "chat", true, (api) => api.getConvoMembers("3kconvo", { labelers })],
  ["chat.bsky.convo.getMessages", "chat", true, (api) => api.getMessages("3kconvo", { labelers })],
  [
    "chat.bsky.convo.getConvoAvailability",
    "chat",
    true,
    (api) => api.getConvoAvailability([BEN, LABELER], { labelers }),
  ],
  ["chat.bsky.convo.getConvoForMembers", "chat", true, (api) => api.getConvoForMembers([BEN], { labelers })],
  ["chat.bsky.convo.getLog", "chat", true, (api) => api.getChatLogs({ labelers })],
  ["chat.bsky.actor.getStatus", "chat", false, (api) => api.getChatActorStatus()],
  ["chat.bsky.convo.getUnreadCounts", "chat", false, (api) => api.getChatUnreadCounts()],
  ["chat.bsky.group.getJoinLinkPreviews", "chat", false, (api) => api.getJoinLinkPreviews(["abc", "def"])],
  [
    "chat.bsky.convo.sendMessage",
    "chat",
    false,
    (api) => api.sendMessage("3kconvo", { text: "Hi", replyTo: null }),
  ],
  ["chat.bsky.convo.acceptConvo", "chat", false, (api) => api.acceptConvo("3kconvo")],
  ["chat.bsky.convo.leaveConvo", "chat", false, (api) => api.leaveConvo("3kconvo")],
  ["chat.bsky.convo.muteConvo", "chat", false, (api) => api.muteConvo("3kconvo")],
  ["chat.bsky.convo.unmuteConvo", "chat", false, (api) => api.unmuteConvo("3kconvo")],
  ["chat.bsky.convo.updateRead", "chat", false, (api) => api.markConvoAsRead("3kconvo")],
  [
    "chat.bsky.convo.addReaction",
    "chat",
    false,
    (api) => api.addMessageReaction("3kconvo", "3kmessage", "🐈"),
  ],
  [
    "chat.bsky.convo.removeReaction",
    "chat",
    false,
    (api) => api.removeMessageReaction("3kconvo", "3kmessage", "🐈"),
  ],
  ["chat.bsky.group.createGroup", "chat", true, (api) => api.createGroupChat("Cats", [BEN], { labelers })],
  ["chat.bsky.group.requestJoin", "chat", false, (api) => api.requestJoinGroupChat("abc")],
];

/**
 * Given to the connection as its configuration and also used to work out the expected header, so
 * the two can't drift apart. The keys have to be the same words as in `Proxy`, because rows are
 * looked up by them. The part after `#` names the service within the DID's document.
 */
const proxies = {
  "app view": "did:web:av.example.com#bsky_appview",
  chat: "did:web:chat.example.com#bsky_chat",
};

// Each row is spread into the arguments, and the placeholders take the first three in order; the
// function comes fourth and stays out of the title. Rows for the same method, such as those that
// create records, can therefore have equal titles.
test.each(operations)(
  "%s (proxy: %s, labelers: %s) is asked as its schema says",
  async (nsid, proxy, isLabelled, call) => {
    // One answer for all rows, with empty lists where an operation would fail without one:
    // `getPosts` spreads `posts`, which throws for `undefined`. Operations that only hand on a
    // member, like `getPostThread` with `thread`, get by without it and return `undefined`.
    const answer = { posts: [], preferences: [], profiles: [], views: [], records: [] };
    // A new connection for each row, so that `sent` holds this row's requests alone, and no
    // creation remembered from another row leads to a lookup first.
    const { api, sent } = connect(() => Response.json(answer), {
      bskyAppViewServiceDid: proxies["app view"],
      chatAppViewServiceDid: proxies.chat,
    });
    // Awaited so that the request is out before the checks, and so that an operation which rejects
    // fails its row.
    await call(api);
    // Exactly one, so the arguments in the table have to stay small: 26 valid post URIs would
    // already make two requests of `getPosts`.
    expect(sent).toHaveLength(1);
    const [request] = sent;
    expect(request?.nsid).toBe(nsid);
    // A missing request gives `undefined` here, which isn't null and fails too. `faultOf` gives
    // null when it finds nothing wrong with the request.
    expect(request && faultOf(request)).toBeNull();
    // Three cases: "none" becomes null, "chat" is looked up and becomes
    // `did:web:chat.example.com#bsky_chat`, and `did:web:feed.example.com#bsky_fg` isn't among the
    // keys, so it stands for itself. The cast is only for the compiler; at run time the lookup may
    // well give `undefined`, which is what the `??` is for.
    const expectedProxy = proxy === "none" ? null : (proxies[proxy as keyof typeof proxies] ?? proxy);
    // `Headers.get` gives null for a header that isn't there, so the rows with "none" check that
    // no proxy is named at all, not just that it is empty.
    expect(request?.headers.get("atproto-proxy")).toBe(expectedProxy);
    // Whoever signs in by OAuth may ask other services only for what was named then.
    if (expectedProxy) expect(OAUTH_SCOPES.split(" ")).toContain(`rpc:${nsid}?aud=*`);
    // Independent of the proxy: `getPostThreadOther` has labelers but no proxy, and `getTrends`
    // the other way round. A row with false fails when the header is sent although the call named
    // no labelers.
    expect(request?.headers.get("atproto-accept-labelers")).toBe(isLabelled ? LABELER : null);
  },
);
