import { type Api, ApiError } from "../api.ts";
import type { Backlink, Constellation } from "../constellation.ts";
import { untrack } from "../signals.ts";
import type { BlockedPost, Post, PostView, Profile, ThreadNode, ThreadViewPost } from "../wire.ts";
import type { DataStore } from "./dataStore.ts";
import type { Preferences } from "./preferences.ts";
import * as chats from "./requests/chatLoaders.ts";
import type { AuthorFeedType, FeedDescriptor, PageOptions, PostSort } from "./requests/feedLoaders.ts";
import * as feeds from "./requests/feedLoaders.ts";
import * as lists from "./requests/listLoaders.ts";
import * as notifications from "./requests/notificationLoaders.ts";
import type { CursorOptions } from "./requests/peopleLoaders.ts";
import * as people from "./requests/peopleLoaders.ts";
import * as posts from "./requests/postLoaders.ts";
import * as profiles from "./requests/profileLoaders.ts";
import type { SearchOptions } from "./requests/searchLoaders.ts";
import * as searches from "./requests/searchLoaders.ts";
import type { ThreadOptions } from "./requests/threadLoader.ts";
import * as threads from "./requests/threadLoader.ts";
import { type RequestStatus, StatusStore } from "./statusStore.ts";

/** What the loaders need of their owner: it lets plugins look at a feed's page before it shows. */
export interface LoaderEvents {
  emitAsync(event: string, data: unknown): Promise<unknown>;
}
export interface PreferencesSource {
  requirePreferences(): Promise<Preferences>;
  requireLabelerDids(): Promise<string[]>;
}
export interface DraftMediaLoader {
  load(paths: string[]): Promise<void>;
}

type SizeOption = Pick<PageOptions, "limit">;
type ReloadOption = Pick<PageOptions, "reload">;

/**
 * Loads what screens need from the network into the `DataStore`. Screens read it there; a loader returns
 * nothing for them. Those that `enableStatus` names keep a status by request id and swallow the server's
 * refusals; all others pass every failure on.
 */
export class Requests {
  readonly api: Api;
  readonly dataStore: DataStore;
  readonly preferencesProvider: PreferencesSource;
  readonly draftMediaStore: DraftMediaLoader;
  readonly events: LoaderEvents;
  readonly constellation: Constellation;
  readonly statusStore = new StatusStore();

  constructor(
    api: Api,
    dataStore: DataStore,
    preferencesProvider: PreferencesSource,
    draftMediaStore: DraftMediaLoader,
    events: LoaderEvents,
    constellation: Constellation,
  ) {
    this.api = api;
    this.dataStore = dataStore;
    this.preferencesProvider = preferencesProvider;
    this.draftMediaStore = draftMediaStore;
    this.events = events;
    this.constellation = constellation;

    this.enableStatus(this.loadPostThread, (uri) => `loadPostThread-${uri}`);
    this.enableStatus(this.loadNextFeedPage, ({ uri }) => `loadNextFeedPage-${uri}`);
    this.enableStatus(this.loadDetailedProfile, (did) => `loadDetailedProfile-${did}`);
    this.enableStatus(this.loadProfileSearch, (query) => `loadProfileSearch-${query}`);
    this.enableStatus(this.loadChatRecipientSearch, "loadChatRecipientSearch");
    this.enableStatus(this.loadSearchTypeahead, "loadSearchTypeahead");
    this.enableStatus(this.loadSidebarSearchTypeahead, "loadSidebarSearchTypeahead");
    this.enableStatus(this.loadPostSearchTop, (query) => `loadPostSearchTop-${query}`);
    this.enableStatus(this.loadPostSearchLatest, (query) => `loadPostSearchLatest-${query}`);
    this.enableStatus(this.loadFeedSearch, (query) => `loadFeedSearch-${query}`);
    this.enableStatus(this.loadTrends, "loadTrends");
    this.enableStatus(this.loadNotifications, "loadNotifications");
    this.enableStatus(this.loadMentionNotifications, "loadMentionNotifications");
    this.enableStatus(this.loadChatActorStatus, "loadChatActorStatus");
    this.enableStatus(this.loadConvoList, "loadConvoList");
    this.enableStatus(this.loadConvoRequestList, "loadConvoRequestList");
    this.enableStatus(this.loadConvo, (convoId) => `loadConvo-${convoId}`);
    this.enableStatus(this.loadConvoMembers, (convoId) => `loadConvoMembers-${convoId}`);
    this.enableStatus(this.loadConvoMessages, (convoId) => `loadConvoMessages-${convoId}`);
    this.enableStatus(this.loadPostLikes, (uri) => `loadPostLikes-${uri}`);
    this.enableStatus(this.loadPostQuotes, (uri) => `loadPostQuotes-${uri}`);
    this.enableStatus(this.loadPostReposts, (uri) => `loadPostReposts-${uri}`);
    this.enableStatus(this.loadProfileFollowers, (did) => `loadProfileFollowers-${did}`);
    this.enableStatus(this.loadProfileFollows, (did) => `loadProfileFollows-${did}`);
    this.enableStatus(this.loadKnownFollowers, (did) => `loadKnownFollowers-${did}`);
    this.enableStatus(this.loadGifs, (query) => `loadGifs-${query}`);
    this.enableStatus(this.loadDrafts, "loadDrafts");
    this.enableStatus(this.loadBlockedProfiles, "loadBlockedProfiles");
    this.enableStatus(this.loadMutedProfiles, "loadMutedProfiles");
  }

  /** Puts a status-tracking wrapper in the loader's place, so that loaders which call it are tracked too. */
  enableStatus<Arguments extends unknown[], Result>(
    loader: (...args: Arguments) => Promise<Result>,
    requestId: string | ((...args: Arguments) => string),
  ): void {
    const tracked = async (...args: Arguments): Promise<Result | undefined> => {
      const id = typeof requestId === "string" ? requestId : requestId(...args);
      this.statusStore.setLoading(id, true);
      try {
        // An effect may call this: what the loader reads is not the effect's business.
        const result = await untrack(() => loader.apply(this, args));
        this.statusStore.setError(id, null);
        return result;
      } catch (error) {
        this.statusStore.setError(id, error);
        if (error instanceof ApiError) return undefined;
        throw error;
      } finally {
        this.statusStore.setLoading(id, false);
      }
    };
    Object.defineProperty(this, loader.name, { value: tracked, configurable: true, writable: true });
  }

  getStatus(requestId: string): RequestStatus {
    return { loading: this.statusStore.getLoading(requestId), error: this.statusStore.getError(requestId) };
  }

  requirePreferences(): Promise<Preferences> {
    return untrack(() => this.preferencesProvider.requirePreferences());
  }
  /** The labelers whose labels the account wants to see. */
  requireLabelers(): Promise<string[]> {
    return untrack(() => this.preferencesProvider.requireLabelerDids());
  }

  // Posts and threads

  loadPost(uri: string): Promise<void> {
    return posts.loadPost(this, uri);
  }
  loadPosts(uris: string[]): Promise<void> {
    return posts.loadPosts(this, uris);
  }
  /** Gives nothing when the server refuses. */
  loadPostThread(uri: string, options: ThreadOptions = {}): Promise<ThreadNode | undefined> {
    return threads.loadPostThread(this, uri, options);
  }
  _loadPostDependencies(postViews: readonly Post[]): Promise<void> {
    return posts.loadPostDependencies(this, postViews);
  }
  _loadBlockedPosts(uris: readonly string[]): Promise<void> {
    return posts.loadBlockedPosts(this, uris);
  }
  _loadJoinLinkPreviews(codes: readonly string[]): Promise<void> {
    return posts.loadJoinLinkPreviews(this, codes);
  }
  _loadParentChain(
    blockedParent: BlockedPost,
    labelers: string[],
    rootUri: string | undefined,
    descendants: readonly string[] = [],
  ): Promise<ThreadNode | null> {
    return threads.loadParentChain(this, blockedParent, labelers, rootUri, descendants);
  }
  _buildThreadChain(uri: string, postsByUri: ReadonlyMap<string, PostView>): ThreadViewPost | null {
    return threads.buildThreadChain(uri, postsByUri);
  }
  _loadBlockedReplies(thread: ThreadNode, labelers: string[]): Promise<ThreadNode[]> {
    return threads.loadBlockedReplies(this, thread, labelers);
  }
  _getReplyUrisForPostFromBacklinks(uri: string): Promise<string[]> {
    return threads.getReplyUrisForPostFromBacklinks(this, uri);
  }
  _getPostsInThreadFromBacklinks(rootUri: string): Promise<Backlink[]> {
    return threads.getPostsInThreadFromBacklinks(this, rootUri);
  }

  // Feeds and collections of the account

  loadNextFeedPage(descriptor: FeedDescriptor, options: PageOptions = {}): Promise<void> {
    return feeds.loadNextFeedPage(this, descriptor, options);
  }
  loadNextAuthorFeedPage(did: string, feedType: AuthorFeedType, options: PageOptions = {}): Promise<void> {
    return feeds.loadNextAuthorFeedPage(this, did, feedType, options);
  }
  /** The hashtag without its "#". */
  loadHashtagFeed(hashtag: string, sort: PostSort, options: PageOptions = {}): Promise<void> {
    return feeds.loadHashtagFeed(this, hashtag, sort, options);
  }
  loadBookmarks(options: PageOptions = {}): Promise<void> {
    return feeds.loadBookmarks(this, options);
  }
  loadDrafts(options: ReloadOption = {}): Promise<void> {
    return feeds.loadDrafts(this, options);
  }
  loadPinnedItems(): Promise<void> {
    return feeds.loadPinnedItems(this);
  }
  loadFeedGenerator(uri: string): Promise<void> {
    return feeds.loadFeedGenerator(this, uri);
  }
  loadList(uri: string): Promise<void> {
    return feeds.loadList(this, uri);
  }
  loadStarterPack(uri: string): Promise<void> {
    return feeds.loadStarterPack(this, uri);
  }
  loadTrends(options: SizeOption = {}): Promise<void> {
    return feeds.loadTrends(this, options);
  }

  // Searches

  loadProfileSearch(query: string, options: SearchOptions = {}): Promise<void> {
    return searches.loadProfileSearch(this, query, options);
  }
  loadChatRecipientSearch(query: string, { limit = 12 }: SizeOption = {}): Promise<void> {
    return this._loadProfileTypeahead("chatRecipient", query, limit);
  }
  loadSearchTypeahead(query: string, { limit = 8 }: SizeOption = {}): Promise<void> {
    return this._loadProfileTypeahead("search", query, limit);
  }
  loadSidebarSearchTypeahead(query: string, { limit = 8 }: SizeOption = {}): Promise<void> {
    return this._loadProfileTypeahead("sidebar", query, limit);
  }
  _loadProfileTypeahead(kind: searches.TypeaheadKind, query: string, limit: number): Promise<void> {
    return searches.loadProfileTypeahead(this, kind, query, limit);
  }
  loadPostSearchTop(query: string, options: SearchOptions = {}): Promise<void> {
    return this._loadPostSearch("top", query, options);
  }
  loadPostSearchLatest(query: string, options: SearchOptions = {}): Promise<void> {
    return this._loadPostSearch("latest", query, options);
  }
  _loadPostSearch(sort: PostSort, query: string, options: SearchOptions): Promise<void> {
    return searches.loadPostSearch(this, sort, query, options);
  }
  loadFeedSearch(query: string, options: SearchOptions = {}): Promise<void> {
    return searches.loadFeedSearch(this, query, options);
  }
  loadGifs(query: string, options: SearchOptions = {}): Promise<void> {
    return searches.loadGifs(this, query, options);
  }

  // Notifications and chats

  loadNotifications(options: PageOptions = {}): Promise<void> {
    return notifications.loadNotifications(this, options);
  }
  loadMentionNotifications(options: PageOptions = {}): Promise<void> {
    return notifications.loadMentionNotifications(this, options);
  }
  loadConvoList(options: PageOptions = {}): Promise<void> {
    return chats.loadConvoList(this, options);
  }
  loadConvoRequestList(options: PageOptions = {}): Promise<void> {
    return chats.loadConvoRequestList(this, options);
  }
  loadConvo(convoId: string): Promise<void> {
    return chats.loadConvo(this, convoId);
  }
  loadConvoForProfile(did: string): Promise<void> {
    return chats.loadConvoForProfile(this, did);
  }
  loadConvoMembers(convoId: string, options: ReloadOption = {}): Promise<void> {
    return chats.loadConvoMembers(this, convoId, options);
  }
  loadConvoMessages(convoId: string, options: PageOptions = {}): Promise<void> {
    return chats.loadConvoMessages(this, convoId, options);
  }
  /** Returns the cursor to poll with the next time. */
  pollConvoMessages(convoId: string, cursor = ""): Promise<string | undefined> {
    return chats.pollConvoMessages(this, convoId, cursor);
  }
  loadChatActorStatus(): Promise<void> {
    return chats.loadChatActorStatus(this);
  }
  loadProfileChatStatus(did: string): Promise<void> {
    return chats.loadProfileChatStatus(this, did);
  }

  // Profiles, the people around a post or an account, lists

  loadCurrentUser(): Promise<void> {
    return profiles.loadCurrentUser(this);
  }
  loadCurrentUserFromRecord(session: { did: string; handle: string }): Promise<Profile> {
    return profiles.loadCurrentUserFromRecord(this, session);
  }
  loadDetailedProfile(did: string): Promise<void> {
    return profiles.loadDetailedProfile(this, did);
  }
  loadDetailedProfiles(dids: string[]): Promise<void> {
    return profiles.loadDetailedProfiles(this, dids);
  }
  loadLabelerInfo(did: string): Promise<void> {
    return profiles.loadLabelerInfo(this, did);
  }
  loadPostLikes(uri: string, options: CursorOptions = {}): Promise<void> {
    return people.loadPostLikes(this, uri, options);
  }
  loadPostQuotes(uri: string, options: CursorOptions = {}): Promise<void> {
    return people.loadPostQuotes(this, uri, options);
  }
  loadPostReposts(uri: string, options: CursorOptions = {}): Promise<void> {
    return people.loadPostReposts(this, uri, options);
  }
  loadProfileFollowers(did: string, options: CursorOptions = {}): Promise<void> {
    return people.loadProfileFollowers(this, did, options);
  }
  loadKnownFollowers(did: string, options: CursorOptions = {}): Promise<void> {
    return people.loadKnownFollowers(this, did, options);
  }
  loadProfileFollows(did: string, options: CursorOptions = {}): Promise<void> {
    return people.loadProfileFollows(this, did, options);
  }
  loadBlockedProfiles(options: CursorOptions = {}): Promise<void> {
    return people.loadBlockedProfiles(this, options);
  }
  loadMutedProfiles(options: CursorOptions = {}): Promise<void> {
    return people.loadMutedProfiles(this, options);
  }
  loadListMembers(listUri: string, options: PageOptions = {}): Promise<void> {
    return lists.loadListMembers(this, listUri, options);
  }
  loadActorFeeds(did: string, options: PageOptions = {}): Promise<void> {
    return lists.loadActorFeeds(this, did, options);
  }
  loadActorLists(did: string, options: PageOptions = {}): Promise<void> {
    return lists.loadActorLists(this, did, options);
  }
  async loadCurrentUserLists({ reload = false }: ReloadOption = {}): Promise<void> {
    if (this.api.isAuthenticated) await this.loadActorLists(this.api.session.did, { reload });
  }
  loadListsWithMembershipForActor(did: string, options: PageOptions = {}): Promise<void> {
    return lists.loadListsWithMembershipForActor(this, did, options);
  }
}
