/*
 * Turns each read and action on posts, threads, feeds, bookmarks and drafts into a request of one
 * `XrpcClient`, and unwraps the answer where only one member of it matters. Nothing is kept
 * between calls: whoever wants the next page passes on the `cursor` that came with the last one.
 * `getPosts` and `getFeedGenerators` split long inputs into several requests, and `getPost` builds
 * on `getPosts`. No failure is caught here, so the client's errors reach the caller as they are.
 */
import { batch } from "../../core/utils.ts";
import type {
  BookmarkView,
  Draft,
  DraftView,
  FeedGeneratorView,
  FeedViewPost,
  HiddenReplyItem,
  LikeView,
  PostView,
  Profile,
  StarterPackView,
  ThreadNode,
  TrendView,
} from "../../core/wire.ts";
import { type Labelled, onlySet, type Paged, type XrpcClient } from "./core.ts";

/**
 * The app view takes at most 25 URIs in one request for posts, so 60 of them go out as 25, 25 and
 * 10.
 */
const MAX_URIS = 25;
/** With 25 of these an address still has a size that every server takes. */
const MAX_ENCODED_URI_LENGTH = 400;
const POST_URI = /^at:\/\/[\w.:%-]+\/app\.bsky\.feed\.post\/[\w.:~-]+$/;
/** As many names as any server takes in one address */
const MAX_FEEDS = 50;

/**
 * The name of the list becomes a key of the type: `Page<"posts", PostView>` is `{ posts:
 * PostView[]; cursor?: string }`.
 */
export type Page<Name extends string, Item> = { [K in Name]: Item[] } & { cursor?: string };
type Options = Paged & Labelled;

/** Posts can name anything as what they answer, and one name that a server refuses would cost all the others. */
function canBePostUri(uri: string): boolean {
  return POST_URI.test(uri) && encodeURIComponent(uri).length <= MAX_ENCODED_URI_LENGTH;
}

/** Reads and actions of the app view on posts, threads and feeds. */
export function createFeedOperations(xrpc: XrpcClient) {
  /** In the order of the URIs; posts that the app view leaves out are missing. */
  async function getPosts(uris: readonly string[], { labelers = [] }: Labelled = {}): Promise<PostView[]> {
    // The batches are asked for one after another, and a failure of one rejects the whole call,
    // without the posts that earlier ones brought.
    const posts: PostView[] = [];
    for (const some of batch(uris.filter(canBePostUri), MAX_URIS)) {
      const query = { uris: some };
      posts.push(
        ...(await xrpc.readAppView<Page<"posts", PostView>>("app.bsky.feed.getPosts", query, { labelers }))
          .posts,
      );
    }
    // A URI that is given twice keeps its last position: for a, b, a the map holds 2 for a and 1
    // for b, so b comes first.
    const positions = new Map(uris.map((uri, position) => [uri, position]));
    // A post can come back under another URI than the one asked for, such as with a DID in place
    // of a handle. It then goes to the end instead of breaking the comparison with `undefined`.
    const positionOf = (post: PostView) => positions.get(post.uri) ?? uris.length;
    return posts.sort((a, b) => positionOf(a) - positionOf(b));
  }

  // None of these functions uses `this`, so they keep working when they are taken out of the
  // object or spread into another.
  return {
    getPosts,

    // A post that is left out ends in a plain `Error`, not an `ApiError`: `isRecordNotFound` is
    // false for it, and `getRetryDelayMs` gives null, so it isn't asked for again.
    async getPost(uri: string, options: Labelled = {}): Promise<PostView> {
      const [post] = await getPosts([uri], options);
      if (!post) throw new Error(`Post not found: ${uri}`);
      return post;
    },

    /** Asks for far more parents than the app view's default, so that the thread's root always comes along. */
    async getPostThread(
      uri: string,
      { labelers = [], depth = 6 }: Labelled & { depth?: number } = {},
    ): Promise<ThreadNode> {
      const query = { uri, depth, parentHeight: 1000 };
      const { thread } = await xrpc.readAppView<{ thread: ThreadNode }>(
        "app.bsky.feed.getPostThread",
        query,
        {
          labelers,
        },
      );
      return thread;
    },

    /** The replies that the app view keeps apart from the thread. */
    async getPostThreadOther(uri: string, { labelers = [] }: Labelled = {}): Promise<HiddenReplyItem[]> {
      // Goes through `read`, not `readAppView`, and so without a proxy header, as the table in the
      // operations test expects. The post is called `anchor` here instead of `uri`.
      const nsid = "app.bsky.unspecced.getPostThreadOtherV2";
      return (await xrpc.read<{ thread: HiddenReplyItem[] }>(nsid, { anchor: uri }, { labelers })).thread;
    },

    getLikes(
      uri: string,
      { limit = 50, cursor, labelers = [] }: Options = {},
    ): Promise<Page<"likes", LikeView>> {
      return xrpc.readAppView("app.bsky.feed.getLikes", { uri, limit, ...onlySet({ cursor }) }, { labelers });
    },
    getQuotes(
      uri: string,
      { limit = 50, cursor, labelers = [] }: Options = {},
    ): Promise<Page<"posts", PostView>> {
      return xrpc.readAppView(
        "app.bsky.feed.getQuotes",
        { uri, limit, ...onlySet({ cursor }) },
        { labelers },
      );
    },
    getRepostedBy(
      uri: string,
      { limit = 50, cursor, labelers = [] }: Options = {},
    ): Promise<Page<"repostedBy", Profile>> {
      return xrpc.readAppView(
        "app.bsky.feed.getRepostedBy",
        { uri, limit, ...onlySet({ cursor }) },
        { labelers },
      );
    },
    searchPosts(
      q: string,
      { limit = 25, sort = "top", cursor, labelers = [] }: Options & { sort?: "top" | "latest" } = {},
    ): Promise<Page<"posts", PostView> & { hitsTotal?: number }> {
      return xrpc.readAppView(
        "app.bsky.feed.searchPosts",
        { q, limit, sort, ...onlySet({ cursor }) },
        { labelers },
      );
    },

    getFollowingFeed({
      limit = 31,
      cursor,
      labelers = [],
    }: Options = {}): Promise<Page<"feed", FeedViewPost>> {
      // The first page is asked for with an empty cursor, where `getLikes` and others leave the
      // parameter out by means of `onlySet`.
      return xrpc.readAppView("app.bsky.feed.getTimeline", { limit, cursor: cursor ?? "" }, { labelers });
    },
    getFeed(
      feed: string,
      { limit = 31, cursor, labelers = [] }: Options = {},
    ): Promise<Page<"feed", FeedViewPost>> {
      return xrpc.readAppView("app.bsky.feed.getFeed", { feed, limit, cursor: cursor ?? "" }, { labelers });
    },
    getListFeed(
      list: string,
      { limit = 31, cursor, labelers = [] }: Options = {},
    ): Promise<Page<"feed", FeedViewPost>> {
      return xrpc.readAppView(
        "app.bsky.feed.getListFeed",
        { list, limit, ...onlySet({ cursor }) },
        { labelers },
      );
    },
    getAuthorFeed(
      actor: string,
      {
        limit = 31,
        cursor,
        filter = "posts_and_author_threads",
        includePins = false,
        labelers = [],
      }: Options & { filter?: string; includePins?: boolean } = {},
    ): Promise<Page<"feed", FeedViewPost>> {
      // The filter and the choice about pins are part of each query, so the defaults above decide,
      // not those of the server.
      const query = { actor, limit, cursor: cursor ?? "", filter, includePins };
      return xrpc.readAppView("app.bsky.feed.getAuthorFeed", query, { labelers });
    },
    getActorLikes(
      actor: string,
      { limit = 31, cursor, labelers = [] }: Options = {},
    ): Promise<Page<"feed", FeedViewPost>> {
      return xrpc.readAppView(
        "app.bsky.feed.getActorLikes",
        { actor, limit, ...onlySet({ cursor }) },
        { labelers },
      );
    },
    getBookmarks({
      limit = 31,
      cursor,
      labelers = [],
    }: Options = {}): Promise<Page<"bookmarks", BookmarkView>> {
      return xrpc.readAppView(
        "app.bsky.bookmark.getBookmarks",
        { limit, ...onlySet({ cursor }) },
        { labelers },
      );
    },

    async getFeedGenerator(feed: string): Promise<FeedGeneratorView> {
      return (await xrpc.readAppView<{ view: FeedGeneratorView }>("app.bsky.feed.getFeedGenerator", { feed }))
        .view;
    },
    async getFeedGenerators(feeds: readonly string[]): Promise<FeedGeneratorView[]> {
      // Unlike in `getPosts` the batches go out at once: 120 feeds make three requests of 50, 50
      // and 20. `Promise.all` keeps the batches in order, whichever answers first, and rejects as
      // soon as one of them fails.
      const answers = await Promise.all(
        batch(feeds, MAX_FEEDS).map((some) =>
          xrpc.readAppView<Page<"feeds", FeedGeneratorView>>("app.bsky.feed.getFeedGenerators", {
            feeds: some,
          }),
        ),
      );
      return answers.flatMap(({ feeds }) => feeds);
    },
    getActorFeeds(
      actor: string,
      { limit = 50, cursor }: Paged = {},
    ): Promise<Page<"feeds", FeedGeneratorView>> {
      return xrpc.readAppView("app.bsky.feed.getActorFeeds", { actor, limit, ...onlySet({ cursor }) });
    },
    searchFeedGenerators(
      query: string,
      { limit = 15, cursor }: Paged = {},
    ): Promise<Page<"feeds", FeedGeneratorView>> {
      const nsid = "app.bsky.unspecced.getPopularFeedGenerators";
      return xrpc.readAppView(nsid, { limit, query, ...onlySet({ cursor }) });
    },
    getTrends({ limit = 5 }: { limit?: number } = {}): Promise<{ trends: TrendView[] }> {
      return xrpc.readAppView("app.bsky.unspecced.getTrends", { limit });
    },
    async getStarterPack(starterPack: string): Promise<StarterPackView> {
      const nsid = "app.bsky.graph.getStarterPack";
      return (await xrpc.readAppView<{ starterPack: StarterPackView }>(nsid, { starterPack })).starterPack;
    },

    async createBookmark({ uri, cid }: { uri: string; cid: string }): Promise<void> {
      // The server needs the `cid` too, which fixes the version of the post; for deleting, the URI
      // is enough.
      await xrpc.tellAppView("app.bsky.bookmark.createBookmark", { uri, cid });
    },
    async deleteBookmark({ uri }: { uri: string }): Promise<void> {
      await xrpc.tellAppView("app.bsky.bookmark.deleteBookmark", { uri });
    },

    getDrafts({ cursor, limit }: Paged = {}): Promise<Page<"drafts", DraftView>> {
      // No limit is filled in here, so without one the server's own default holds.
      return xrpc.readAppView("app.bsky.draft.getDrafts", onlySet({ cursor, limit }));
    },
    async createDraft(draft: Draft): Promise<{ id: string }> {
      // Posts by itself, with the app view named as the proxy, because the caller needs the new
      // draft's `id` from the answer. The other changes to drafts return nothing and use
      // `tellAppView`.
      const options = { proxy: xrpc.bskyAppViewServiceDid };
      return (await xrpc.post<{ id: string }>("app.bsky.draft.createDraft", { draft }, options)).data;
    },
    async updateDraft(id: string, draft: Draft): Promise<void> {
      // The outer `draft` is the parameter, which pairs the id with the content in the inner one.
      await xrpc.tellAppView("app.bsky.draft.updateDraft", { draft: { id, draft } });
    },
    async deleteDraft(id: string): Promise<void> {
      await xrpc.tellAppView("app.bsky.draft.deleteDraft", { id });
    },

    /** Tells a feed generator, and only the one that served the posts, what the reader did with them. */
    async sendInteractions(
      interactions: readonly object[],
      feedProxyUrl: string | null | undefined,
    ): Promise<void> {
      // Checked before anything is sent; null, undefined and an empty string all reject.
      if (!feedProxyUrl) throw new Error("sendInteractions requires a feedProxyUrl");
      // The value goes into the proxy option as it is, so it has to be a service's identifier,
      // such as `did:web:feed.example.com#bsky_fg`, not a web address. The answer isn't parsed, as
      // nothing in it is used.
      await xrpc.post(
        "app.bsky.feed.sendInteractions",
        { interactions },
        { proxy: feedProxyUrl, parseJson: false },
      );
    },
  };
}
