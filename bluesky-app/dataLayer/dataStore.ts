import { embedViewRecordToPostView, getQuotedPost, isEmptyPost, updateAuthors } from "../core/dataHelpers.ts";
import { ReactiveStore, Signal, SignalMap, untrack } from "../core/signals.ts";
import type {
  BookmarkView,
  ChatActorStatus,
  ChatMessage,
  ChatProfile,
  ConvoAvailability,
  ConvoView,
  DraftView,
  FeedGeneratorView,
  FeedInteraction,
  FeedViewPost,
  GifObject,
  HiddenReplyItem,
  JoinLinkPreview,
  LabelerView,
  LikeView,
  ListItemView,
  ListView,
  ListWithMembership,
  NotificationView,
  PagedCollection,
  PinnedItem,
  Post,
  PostView,
  Profile,
  ProfileView,
  StarterPackView,
  ThreadNode,
  TrendView,
  UnavailablePost,
} from "../core/wire.ts";
import { RecentChanges } from "./recentChanges.ts";
import type { SessionState } from "./sessionState.ts";

export interface ActorSearchResults {
  actors: Profile[];
}

/** Any view of an account: its profile, or the author of a post. */
export type AccountView = Pick<Profile, "viewer" | "followersCount">;
/** A deletion gives what stands in the post's place. */
export type PostChange = (post: PostView) => Post;
export type AccountChange = <View extends AccountView>(view: View) => View;
export type ListChange = (list: ListView) => ListView;
export type ThreadChange = (thread: ThreadNode) => ThreadNode;
/** Of what a collection lists; `isStart` for its first page, where new things stand. */
export type ItemsChange<Item> = (items: Item[], isStart: boolean) => Item[];
export type ConvoChange = (convo: ConvoView) => ConvoView;

function emptyCell<T>(): Signal.State<T | null> {
  return new Signal.State<T | null>(null);
}

/** So long somebody who reads here has hardly been at another device. */
const FRESH_MS = 5 * 60_000;

/** What the client shows of the reader beside their own profile. */
function readIdentity({ handle, displayName, avatar, pinnedPost }: Profile): string {
  return JSON.stringify([handle, displayName, avatar, pinnedPost?.uri]);
}

/**
 * The server's objects as they were last loaded or confirmed. Nothing in here is changed in place, and
 * pending changes live elsewhere: whoever changes part of an object stores a new one, built from the value
 * that is read right before the write.
 */
export class DataStore extends ReactiveStore {
  /** The signed-in account; `isPartial` when the app view couldn't give its profile. */
  readonly $currentUser = emptyCell<Profile>();
  readonly $profileSearchResults = emptyCell<PagedCollection<"actors", Profile>>();
  readonly $chatRecipientSearchResults = emptyCell<ActorSearchResults>();
  readonly $searchTypeaheadResults = emptyCell<ActorSearchResults>();
  readonly $sidebarSearchTypeaheadResults = emptyCell<ActorSearchResults>();
  readonly $feedSearchResults = emptyCell<PagedCollection<"feeds", FeedGeneratorView>>();
  readonly $postSearchResultsTop = emptyCell<PagedCollection<"posts", PostView>>();
  readonly $postSearchResultsLatest = emptyCell<PagedCollection<"posts", PostView>>();
  readonly $gifResults = emptyCell<PagedCollection<"gifs", GifObject>>();
  readonly $notifications = emptyCell<PagedCollection<"notifications", NotificationView>>();
  readonly $mentionNotifications = emptyCell<PagedCollection<"notifications", NotificationView>>();
  readonly $notificationsLastSeenAt = emptyCell<string>();
  /** The tabs of the home screen. Write it through `setPinnedItems`, unless some are still on their way. */
  readonly $pinnedItems = emptyCell<PinnedItem[]>();
  readonly $bookmarks = emptyCell<PagedCollection<"bookmarks", BookmarkView>>();
  readonly $drafts = emptyCell<PagedCollection<"drafts", DraftView>>();
  readonly $convoList = emptyCell<PagedCollection<"convos", ConvoView>>();
  readonly $convoRequestList = emptyCell<PagedCollection<"convos", ConvoView>>();
  readonly $chatActorStatus = emptyCell<ChatActorStatus>();
  readonly $blockedProfiles = emptyCell<PagedCollection<"blocks", ProfileView>>();
  readonly $mutedProfiles = emptyCell<PagedCollection<"mutes", ProfileView>>();
  readonly $trends = emptyCell<TrendView[]>();
  /** When the newest search of each kind began; an answer to an older one is dropped. */
  readonly $latestProfileSearchRequestTime = emptyCell<number>();
  readonly $latestChatRecipientSearchRequestTime = emptyCell<number>();
  readonly $latestSearchTypeaheadRequestTime = emptyCell<number>();
  readonly $latestSidebarSearchTypeaheadRequestTime = emptyCell<number>();
  readonly $latestFeedSearchRequestTime = emptyCell<number>();
  readonly $latestPostSearchRequestTimeTop = emptyCell<number>();
  readonly $latestPostSearchRequestTimeLatest = emptyCell<number>();
  readonly $latestGifRequestTime = emptyCell<number>();
  /** The home tab that is shown; this device keeps it for the account. */
  readonly $selectedFeedUri: SessionState["$selectedFeedUri"];

  // By post URI.
  readonly $posts = new SignalMap<string, Post>();
  readonly $embeddedPosts = new SignalMap<string, PostView>();
  readonly $unavailablePosts = new SignalMap<string, UnavailablePost>();
  readonly $postThreads = new SignalMap<string, ThreadNode>();
  readonly $postThreadOthers = new SignalMap<string, HiddenReplyItem[]>();
  readonly $postLikes = new SignalMap<string, PagedCollection<"likes", LikeView>>();
  readonly $postQuotes = new SignalMap<string, PagedCollection<"posts", PostView>>();
  readonly $postReposts = new SignalMap<string, PagedCollection<"repostedBy", ProfileView>>();

  // By the feed's key: "following", or the URI of a feed generator or list.
  readonly $feeds = new SignalMap<string, PagedCollection<"feed", FeedViewPost>>();
  readonly $showLessInteractions = new SignalMap<string, FeedInteraction[]>();
  readonly $showMoreInteractions = new SignalMap<string, FeedInteraction[]>();

  // By DID and feed type, as in "did:plc:abc-posts".
  readonly $authorFeeds = new SignalMap<string, PagedCollection<"feed", FeedViewPost>>();

  // By hashtag and order, as in "cats-latest".
  readonly $hashtagFeeds = new SignalMap<string, PagedCollection<"posts", PostView>>();

  // By DID.
  readonly $profiles = new SignalMap<string, Profile>();
  readonly $detailedProfiles = new SignalMap<string, Profile>();
  readonly $actorFeeds = new SignalMap<string, PagedCollection<"feeds", FeedGeneratorView>>();
  readonly $actorLists = new SignalMap<string, PagedCollection<"lists", ListView>>();
  readonly $listsWithMembershipByActor = new SignalMap<
    string,
    PagedCollection<"listsWithMembership", ListWithMembership>
  >();
  readonly $profileFollowers = new SignalMap<string, PagedCollection<"followers", ProfileView>>();
  readonly $profileFollows = new SignalMap<string, PagedCollection<"follows", ProfileView>>();
  readonly $knownFollowers = new SignalMap<string, PagedCollection<"followers", ProfileView>>();
  readonly $profileChatStatus = new SignalMap<string, ConvoAvailability>();
  readonly $labelerInfo = new SignalMap<string, LabelerView | null>();

  // By URI; null once deleted.
  readonly $feedGenerators = new SignalMap<string, FeedGeneratorView>();
  readonly $lists = new SignalMap<string, ListView | null>();
  readonly $starterPacks = new SignalMap<string, StarterPackView>();
  readonly $listMembers = new SignalMap<string, PagedCollection<"items", ListItemView> | null>();

  // By conversation id; null once left.
  readonly $convos = new SignalMap<string, ConvoView | null>();
  readonly $convoMemberLists = new SignalMap<string, PagedCollection<"members", ChatProfile>>();
  readonly $convoMessages = new SignalMap<string, PagedCollection<"messages", ChatMessage>>();

  // By message id.
  readonly $messages = new SignalMap<string, ChatMessage>();

  // By invite code.
  readonly $joinLinkPreviewsByCode = new SignalMap<string, JoinLinkPreview>();

  /** By post URI. What the user has just done with a post holds against answers that don't know of it yet. */
  readonly recentPostChanges = new RecentChanges<PostChange>();
  /** And for the threads that were answered, by post URI. */
  readonly recentThreadChanges = new RecentChanges<ThreadChange>();
  /** The same for accounts, by DID. */
  readonly recentAccountChanges = new RecentChanges<AccountChange>();
  /** And for lists, by URI. */
  readonly recentListChanges = new RecentChanges<ListChange>();
  /** And for who is on a list, by its URI; for somebody's lists, and for the lists that somebody is on, by DID. */
  readonly recentMemberChanges = new RecentChanges<ItemsChange<ListItemView>>();
  readonly recentListsChanges = new RecentChanges<ItemsChange<ListView>>();
  readonly recentMembershipChanges = new RecentChanges<ItemsChange<ListWithMembership>>();
  /** And for what was bookmarked, and for drafts; all under one key. */
  readonly recentBookmarkChanges = new RecentChanges<ItemsChange<BookmarkView>>();
  readonly recentDraftChanges = new RecentChanges<ItemsChange<DraftView>>();
  /** And for conversations, by id. */
  readonly recentConvoChanges = new RecentChanges<ConvoChange>();

  readonly #postToldAtMs = new Map<string, number>();

  constructor(sessionState: SessionState) {
    super("dataStore");
    this.$selectedFeedUri = sessionState.$selectedFeedUri;
  }

  /** Stores posts and, where no full view of them is known, the posts that they quote. */
  setPosts(posts: readonly Post[]): void {
    const quotedUris = new Set<string>();
    for (const post of posts) {
      this.#postToldAtMs.set(post.uri, Date.now());
      this.$posts.set(post.uri, this.#withRecentChanges(post));
      this.$embeddedPosts.delete(post.uri);
      this.#setQuotedPosts(post, quotedUris);
    }
  }

  /** Whether another device may have liked or reposted it since the server told of it. */
  isPostOld(uri: string): boolean {
    const toldAtMs = this.#postToldAtMs.get(uri);
    return toldAtMs !== undefined && Math.abs(Date.now() - toldAtMs) > FRESH_MS;
  }

  /** Quoted posts can quote in turn, and two posts can quote each other: `seen` ends the walk. */
  #setQuotedPosts(post: Post, seen: Set<string>): void {
    let quote = getQuotedPost(post);
    while (quote?.$type === "app.bsky.embed.record#viewRecord" && !seen.has(quote.uri)) {
      seen.add(quote.uri);
      const quotedPost = embedViewRecordToPostView(quote);
      if (!this.#isStored(quote.uri)) this.$embeddedPosts.set(quote.uri, quotedPost);
      quote = getQuotedPost(quotedPost);
    }
  }

  #withRecentChanges(post: Post): Post {
    const changed = this.recentPostChanges
      .of(post.uri)
      .reduce((view, apply) => (isEmptyPost(view) ? view : apply(view)), post);
    if (isEmptyPost(changed)) return changed;
    return updateAuthors(changed, (author) => this.#withRecentAccountChanges(author.did, author));
  }

  #withRecentAccountChanges<View extends AccountView>(did: string, view: View): View {
    return this.recentAccountChanges.applyTo<View, []>(did, view);
  }

  #isStored(postUri: string): boolean {
    return untrack(() => this.$posts.has(postUri));
  }

  setProfiles(profiles: readonly Profile[]): void {
    for (const profile of profiles) {
      this.$profiles.set(profile.did, this.#withRecentAccountChanges(profile.did, profile));
    }
  }

  /** Under the name by which it was asked for. */
  setDetailedProfile(did: string, profile: Profile): void {
    const latest = this.#withRecentAccountChanges(profile.did, profile);
    this.$profiles.set(did, latest);
    this.$detailedProfiles.set(did, latest);
    const user = untrack(() => this.$currentUser.get());
    // All posts on the screen are drawn again with the reader's own profile.
    const isNews = user && (user.isPartial || readIdentity(user) !== readIdentity(latest));
    if (isNews && user.did === latest.did) this.$currentUser.set(latest);
  }

  /** Gives what is stored then. `uri` is the name by which it was asked for. */
  setList(list: ListView, uri = list.uri): ListView {
    const latest = this.recentListChanges.applyTo(list.uri, list);
    this.$lists.set(uri, latest);
    return latest;
  }

  /** Stores a conversation and keeps the loaded conversation lists in step. */
  setConvo(convo: ConvoView): void {
    this.$convos.set(convo.id, convo);
    const isRequest = convo.status === "request";
    const $destination = isRequest ? this.$convoRequestList : this.$convoList;
    const destination = untrack(() => $destination.get());
    if (destination) {
      const isListed = destination.convos.some(({ id }) => id === convo.id);
      const convos = isListed
        ? destination.convos.map((listed) => (listed.id === convo.id ? convo : listed))
        : [convo, ...destination.convos];
      $destination.set({ ...destination, convos });
    }
    const requests = untrack(() => this.$convoRequestList.get());
    if (!isRequest && requests?.convos.some(({ id }) => id === convo.id)) {
      this.$convoRequestList.set({
        ...requests,
        convos: requests.convos.filter(({ id }) => id !== convo.id),
      });
    }
  }

  /** The selected home tab falls back to the first one when its item is gone. */
  setPinnedItems(pinnedItems: PinnedItem[]): void {
    this.$pinnedItems.set(pinnedItems);
    const selected = untrack(() => this.$selectedFeedUri.get());
    if (selected && !pinnedItems.some((item) => item.data.uri === selected)) {
      this.$selectedFeedUri.set(pinnedItems[0]?.data.uri ?? null);
    }
  }
}
