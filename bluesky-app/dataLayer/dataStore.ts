import { embedViewRecordToPostView, getQuotedPost, isEmptyPost } from "../dataHelpers.ts";
import { ReactiveStore, Signal, SignalMap, untrack } from "../signals.ts";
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
} from "../wire.ts";
import { RecentChanges } from "./recentChanges.ts";
import type { SessionState } from "./sessionState.ts";

/** Results of a search, later pages appended; `cursor` asks for the next one. */
export type SearchResults<ItemKey extends string, Item> = { [K in ItemKey]: Item[] } & {
  cursor?: string | null;
};
export type ActorSearchResults = SearchResults<"actors", Profile>;

/** Any view of an account: its profile, or the author of a post. */
export type AccountView = Pick<Profile, "viewer" | "followersCount">;
export type PostChange = (post: PostView) => PostView;
export type AccountChange = <View extends AccountView>(view: View) => View;

type Cell<T> = Signal.State<T | null>;
function emptyCell<T>(): Cell<T> {
  return new Signal.State<T | null>(null);
}

/**
 * The server's objects as they were last loaded or confirmed. Nothing in here is changed in place, and
 * pending changes live elsewhere: whoever changes part of an object stores a new one, built from the value
 * that is read right before the write.
 */
export class DataStore extends ReactiveStore {
  /** The signed-in account; `isPartial` when the app view couldn't give its profile. */
  readonly $currentUser: Cell<Profile>;
  readonly $profileSearchResults: Cell<ActorSearchResults>;
  readonly $chatRecipientSearchResults: Cell<ActorSearchResults>;
  readonly $searchTypeaheadResults: Cell<ActorSearchResults>;
  readonly $sidebarSearchTypeaheadResults: Cell<ActorSearchResults>;
  readonly $feedSearchResults: Cell<SearchResults<"feeds", FeedGeneratorView>>;
  readonly $postSearchResultsTop: Cell<SearchResults<"posts", PostView>>;
  readonly $postSearchResultsLatest: Cell<SearchResults<"posts", PostView>>;
  readonly $gifResults: Cell<PagedCollection<"gifs", GifObject>>;
  readonly $notifications: Cell<PagedCollection<"notifications", NotificationView>>;
  readonly $mentionNotifications: Cell<PagedCollection<"notifications", NotificationView>>;
  readonly $notificationsLastSeenAt: Cell<string>;
  /** The tabs of the home screen. Write it through `setPinnedItems`. */
  readonly $pinnedItems: Cell<PinnedItem[]>;
  readonly $bookmarks: Cell<PagedCollection<"bookmarks", BookmarkView>>;
  readonly $drafts: Cell<PagedCollection<"drafts", DraftView>>;
  readonly $convoList: Cell<PagedCollection<"convos", ConvoView>>;
  readonly $convoRequestList: Cell<PagedCollection<"convos", ConvoView>>;
  readonly $chatActorStatus: Cell<ChatActorStatus>;
  readonly $blockedProfiles: Cell<PagedCollection<"blocks", ProfileView>>;
  readonly $mutedProfiles: Cell<PagedCollection<"mutes", ProfileView>>;
  readonly $trends: Cell<TrendView[]>;
  /** When the newest search of each kind began; an answer to an older one is dropped. */
  readonly $latestProfileSearchRequestTime: Cell<number>;
  readonly $latestChatRecipientSearchRequestTime: Cell<number>;
  readonly $latestSearchTypeaheadRequestTime: Cell<number>;
  readonly $latestSidebarSearchTypeaheadRequestTime: Cell<number>;
  readonly $latestFeedSearchRequestTime: Cell<number>;
  readonly $latestPostSearchRequestTimeTop: Cell<number>;
  readonly $latestPostSearchRequestTimeLatest: Cell<number>;
  readonly $latestGifRequestTime: Cell<number>;
  /** The home tab that is shown; this device keeps it for the account. */
  readonly $selectedFeedUri: SessionState["$selectedFeedUri"];

  // By post URI.
  readonly $posts: SignalMap<string, Post>;
  readonly $embeddedPosts: SignalMap<string, PostView>;
  readonly $unavailablePosts: SignalMap<string, UnavailablePost>;
  readonly $postThreads: SignalMap<string, ThreadNode>;
  readonly $postThreadOthers: SignalMap<string, HiddenReplyItem[]>;
  readonly $postLikes: SignalMap<string, PagedCollection<"likes", LikeView>>;
  readonly $postQuotes: SignalMap<string, PagedCollection<"posts", PostView>>;
  readonly $postReposts: SignalMap<string, PagedCollection<"repostedBy", ProfileView>>;

  // By the feed's key: "following", or the URI of a feed generator or list.
  readonly $feeds: SignalMap<string, PagedCollection<"feed", FeedViewPost>>;
  readonly $showLessInteractions: SignalMap<string, FeedInteraction[]>;
  readonly $showMoreInteractions: SignalMap<string, FeedInteraction[]>;

  // By DID and feed type, as in "did:plc:abc-posts".
  readonly $authorFeeds: SignalMap<string, PagedCollection<"feed", FeedViewPost>>;

  // By hashtag and order, as in "cats-latest".
  readonly $hashtagFeeds: SignalMap<string, PagedCollection<"posts", PostView>>;

  // By DID.
  readonly $profiles: SignalMap<string, Profile>;
  readonly $detailedProfiles: SignalMap<string, Profile>;
  readonly $actorFeeds: SignalMap<string, PagedCollection<"feeds", FeedGeneratorView>>;
  readonly $actorLists: SignalMap<string, PagedCollection<"lists", ListView>>;
  readonly $listsWithMembershipByActor: SignalMap<
    string,
    PagedCollection<"listsWithMembership", ListWithMembership>
  >;
  readonly $profileFollowers: SignalMap<string, PagedCollection<"followers", ProfileView>>;
  readonly $profileFollows: SignalMap<string, PagedCollection<"follows", ProfileView>>;
  readonly $knownFollowers: SignalMap<string, PagedCollection<"followers", ProfileView>>;
  readonly $profileChatStatus: SignalMap<string, ConvoAvailability>;
  readonly $labelerInfo: SignalMap<string, LabelerView | null>;

  // By URI; null once deleted.
  readonly $feedGenerators: SignalMap<string, FeedGeneratorView>;
  readonly $lists: SignalMap<string, ListView | null>;
  readonly $starterPacks: SignalMap<string, StarterPackView>;
  readonly $listMembers: SignalMap<string, PagedCollection<"items", ListItemView> | null>;

  // By conversation id; null once left.
  readonly $convos: SignalMap<string, ConvoView | null>;
  readonly $convoMemberLists: SignalMap<string, PagedCollection<"members", ChatProfile>>;
  readonly $convoMessages: SignalMap<string, PagedCollection<"messages", ChatMessage>>;

  // By message id.
  readonly $messages: SignalMap<string, ChatMessage>;

  // By invite code.
  readonly $joinLinkPreviewsByCode: SignalMap<string, JoinLinkPreview>;

  /** By post URI. What the user has just done with a post holds against answers that don't know of it yet. */
  readonly recentPostChanges = new RecentChanges<PostChange>();
  /** The same for accounts, by DID. */
  readonly recentAccountChanges = new RecentChanges<AccountChange>();

  constructor(sessionState: SessionState) {
    super("dataStore");
    this.$currentUser = emptyCell();
    this.$profileSearchResults = emptyCell();
    this.$chatRecipientSearchResults = emptyCell();
    this.$searchTypeaheadResults = emptyCell();
    this.$sidebarSearchTypeaheadResults = emptyCell();
    this.$feedSearchResults = emptyCell();
    this.$postSearchResultsTop = emptyCell();
    this.$postSearchResultsLatest = emptyCell();
    this.$gifResults = emptyCell();
    this.$notifications = emptyCell();
    this.$mentionNotifications = emptyCell();
    this.$notificationsLastSeenAt = emptyCell();
    this.$pinnedItems = emptyCell();
    this.$bookmarks = emptyCell();
    this.$drafts = emptyCell();
    this.$convoList = emptyCell();
    this.$convoRequestList = emptyCell();
    this.$chatActorStatus = emptyCell();
    this.$blockedProfiles = emptyCell();
    this.$mutedProfiles = emptyCell();
    this.$trends = emptyCell();
    this.$latestProfileSearchRequestTime = emptyCell();
    this.$latestChatRecipientSearchRequestTime = emptyCell();
    this.$latestSearchTypeaheadRequestTime = emptyCell();
    this.$latestSidebarSearchTypeaheadRequestTime = emptyCell();
    this.$latestFeedSearchRequestTime = emptyCell();
    this.$latestPostSearchRequestTimeTop = emptyCell();
    this.$latestPostSearchRequestTimeLatest = emptyCell();
    this.$latestGifRequestTime = emptyCell();
    this.$selectedFeedUri = sessionState.$selectedFeedUri;

    this.$posts = new SignalMap();
    this.$embeddedPosts = new SignalMap();
    this.$unavailablePosts = new SignalMap();
    this.$postThreads = new SignalMap();
    this.$postThreadOthers = new SignalMap();
    this.$postLikes = new SignalMap();
    this.$postQuotes = new SignalMap();
    this.$postReposts = new SignalMap();
    this.$feeds = new SignalMap();
    this.$showLessInteractions = new SignalMap();
    this.$showMoreInteractions = new SignalMap();
    this.$authorFeeds = new SignalMap();
    this.$hashtagFeeds = new SignalMap();
    this.$profiles = new SignalMap();
    this.$detailedProfiles = new SignalMap();
    this.$actorFeeds = new SignalMap();
    this.$actorLists = new SignalMap();
    this.$listsWithMembershipByActor = new SignalMap();
    this.$profileFollowers = new SignalMap();
    this.$profileFollows = new SignalMap();
    this.$knownFollowers = new SignalMap();
    this.$profileChatStatus = new SignalMap();
    this.$labelerInfo = new SignalMap();
    this.$feedGenerators = new SignalMap();
    this.$lists = new SignalMap();
    this.$starterPacks = new SignalMap();
    this.$listMembers = new SignalMap();
    this.$convos = new SignalMap();
    this.$convoMemberLists = new SignalMap();
    this.$convoMessages = new SignalMap();
    this.$messages = new SignalMap();
    this.$joinLinkPreviewsByCode = new SignalMap();
  }

  /** Stores posts and, where no full view of them is known, the posts that they quote. */
  setPosts(posts: readonly Post[]): void {
    const quotedUris = new Set<string>();
    for (const post of posts) {
      this.$posts.set(post.uri, this.#withRecentChanges(post));
      this.$embeddedPosts.delete(post.uri);
      this.#setQuotedPosts(post, quotedUris);
    }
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
    if (isEmptyPost(post)) return post;
    const changed = this.recentPostChanges.of(post.uri).reduce((view, apply) => apply(view), post);
    const { author } = changed;
    const changedAuthor = author && this.#withRecentAccountChanges(author.did, author);
    return changedAuthor === author ? changed : { ...changed, author: changedAuthor };
  }

  #withRecentAccountChanges<View extends AccountView>(did: string, view: View): View {
    return this.recentAccountChanges.of(did).reduce((latest, apply) => apply(latest), view);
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
