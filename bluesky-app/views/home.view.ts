/*
 * Draws the home screen: a tab for each pinned feed, with one feed visible and others loaded and
 * drawn ahead of time. The selected address lives in the data layer; the items and the selection
 * are computed from it, and separate page effects draw the screen, load the selected feed and
 * preload the rest. Drawing goes in stages: first a few posts of the visible feed, then its
 * remainder, then the hidden feeds, each step adding to a set that causes the next draw. Hiding
 * the page stops the pending stages and the watching of seen posts.
 */
import { html, nothing, render } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import "../components/tab-bar.ts";
import { FOLLOWING_FEED_URI, LOGGED_OUT_FEED_URI } from "../config.ts";
import type { HydratedPinnedItem } from "../dataLayer/derived.ts";
import {
  bindPageTitle,
  bindToPage,
  onPageHide,
  onPageShow,
  type PageShowDetail,
  pageEffect,
} from "../router.ts";
import { ReactiveStore, Signal, SignalSet, untrack } from "../signals.ts";
import { floatingComposeButtonTemplate } from "../templates/floatingComposeButton.ts";
import { headerTemplate } from "../templates/header.ts";
import { hashtagIconTemplate } from "../templates/icons.ts";
import { loadErrorTemplate, requestErrorTemplate } from "../templates/loadError.ts";
import { postFeedTemplate } from "../templates/postFeed.ts";
import { showToast } from "../toasts.ts";
import { classnames, getScrollBehavior, raf, withModule } from "../utils.ts";
import type { ScreenCall, ViewContext } from "../viewContext.ts";
import type { FeedGeneratorView, PostView } from "../wire.ts";
import { PAGE_OPTIONS } from "./home/firstFeed.ts";
import { acceptsFeedback, getProxyOf, SeenPostObservers } from "./home/seenPosts.ts";
import { feedErrorTemplate } from "./shared/feedError.ts";
import { IdleWork } from "./shared/idle.ts";
import { watchPresence } from "./shared/pagePresence.ts";

const WELCOME_SEEN_KEY = "welcome-modal-seen";
/**
 * Counts the feeds besides the selected one.
 */
const MAX_PRELOADED_FEEDS = 5;
/** They fill the window; the posts below them must not hold them up. */
const FIRST_POST_COUNT = 5;
/**
 * The longest that drawing the remaining posts may wait for an idle moment.
 */
const MAX_REST_DELAY_MS = 200;
/**
 * Used in place of real pinned items while those are still loading, or when a signed-in account
 * has none.
 */
const TIMELINE: HydratedPinnedItem = {
  type: "timeline",
  data: { uri: FOLLOWING_FEED_URI, displayName: "Following" },
  uri: FOLLOWING_FEED_URI,
  displayName: "Following",
};

/**
 * Tracks how far drawing has got. A feed may be in neither set, in one or in both: the first set
 * says that a hidden feed has contents, the second that its posts are no longer cut to the first
 * few.
 */
class HomeState extends ReactiveStore {
  $isReloadingFeed = new Signal.State(false);
  /** Hidden feeds whose contents are drawn already, so that a change of tab is instant. */
  $materializedFeedUris = new SignalSet<string>();
  /** Feeds of which more than the first posts are drawn. */
  $completeFeedUris = new SignalSet<string>();
}

/** Of the timeline and of lists, which have no maker's server, posts read nothing but the address. */
const asFeedGenerator = (item: HydratedPinnedItem) => item as FeedGeneratorView;

/**
 * Greets a visitor once per browser tab session. Signed-in readers and preview mode are passed
 * over.
 */
function greetVisitor({ isAuthenticated, pluginService }: ViewContext): void {
  if (isAuthenticated || pluginService.isPreviewMode || sessionStorage.getItem(WELCOME_SEEN_KEY)) return;
  // Noted before the dialog's module is fetched, so a second call during the download does not
  // open another one.
  sessionStorage.setItem(WELCOME_SEEN_KEY, "true");
  void withModule(
    () => import("../modals/welcomeModal.ts"),
    ({ WelcomeModal }) => WelcomeModal.open(),
  );
}

/** The start page: one feed at a time, the pinned others a tab away. */
export async function homeView({ root, layout, context }: ScreenCall): Promise<void> {
  const { dataLayer, api, isAuthenticated, pluginService, postComposerService, interactionHandlers } =
    context;
  const { derived, declarative, requests, mutations } = dataLayer;
  const state = new HomeState("homeView");
  const feedScrollState = new Map<string, number>();
  // Null for visitors, whose reading is not reported; hence the optional calls further down.
  const seenPosts = isAuthenticated ? new SeenPostObservers(api) : null;
  // Kept apart from the queue below, so scheduling one kind of work does not disturb the other.
  const materializing = new IdleWork();
  const completing = new IdleWork();
  const presence = watchPresence(root);
  // The feed that was selected when the page was left, or null while the page is shown.
  let feedUriAtHide: string | null = null;

  // Fills in a choice only where there is none, so a feed selected earlier survives opening this
  // screen again.
  if (untrack(() => derived.$selectedFeedUri.get()) === null) {
    mutations.setSelectedFeedUri(isAuthenticated ? FOLLOWING_FEED_URI : LOGGED_OUT_FEED_URI);
  }
  greetVisitor(context);

  /** An account that has pinned nothing still reads the people whom it follows. */
  const $items = new Signal.Computed(() => {
    // Null means "not loaded yet" and is passed on as it is; an empty list means "nothing pinned".
    // The drawing below depends on telling them apart.
    const pinned = derived.$hydratedPinnedItems.get();
    return pinned?.length === 0 && isAuthenticated ? [TIMELINE] : pinned;
  });
  // A selected feed that is no longer pinned gives way to the first tab. With "birds" and "cats"
  // pinned and "dogs" selected, the result is "birds".
  const $selectedItem = new Signal.Computed(() => {
    const items = $items.get() ?? [];
    const selectedUri = derived.$selectedFeedUri.get();
    return items.find(({ uri }) => uri === selectedUri) ?? items[0] ?? null;
  });
  // Before the tabs are known the stored choice counts, and after that the item found above, so
  // the answer can change when the pinned items arrive.
  const getSelectedUri = () =>
    $selectedItem.get()?.uri ?? derived.$selectedFeedUri.get() ?? FOLLOWING_FEED_URI;
  const readSelectedUri = () => untrack(getSelectedUri);
  // Looked up by feed and then by post, because the same post can stand in two feeds with a
  // different context in each. A feed not loaded yet gets an empty map.
  const $feedContextsByFeedUri = new Signal.Computed(() => {
    const items = $items.get() ?? [];
    return new Map(
      items.map(({ uri }) => {
        const feed = derived.$hydratedFeeds.get(uri)?.feed ?? [];
        return [uri, new Map(feed.map(({ post, feedContext }) => [post.uri, feedContext ?? null]))];
      }),
    );
  });

  const loadPage = (uri: string, options: { reload?: boolean } = {}) => {
    // The type is needed for the request but known only from the item. While the tabs are missing,
    // the timeline is recognised by its address and anything else is requested as a feed.
    const item = untrack(() => $items.get()?.find((other) => other.uri === uri));
    const type = item?.type ?? (uri === FOLLOWING_FEED_URI ? "timeline" : "feed");
    return requests.loadNextFeedPage({ type, uri }, { ...PAGE_OPTIONS, ...options });
  };

  const isMissing = (uri: string) => {
    // A failed request counts as "not missing". Otherwise the automatic loaders would ask again
    // after every error.
    const { loading, error } = requests.getStatus(`loadNextFeedPage-${uri}`);
    return !loading && !error && !dataLayer.hasCachedFeed(uri);
  };
  /** Asked for as soon as it is known what is selected: the timeline before anything is known of the tabs. */
  function loadSelectedFeed(): void {
    const uri = getSelectedUri();
    // Any other feed has to wait for the pinned items: its type is unknown until then, and it may
    // no longer be pinned at all.
    if (uri !== FOLLOWING_FEED_URI && $items.get() === null) return;
    // The effect should follow the selection and the tabs, not the request status and cache that
    // are checked here, or loading could set itself off again.
    untrack(() => {
      if (isMissing(uri)) loadPage(uri).catch(logFailure);
    });
  }

  let isPreloading = false;
  async function preloadHiddenFeeds(items: readonly HydratedPinnedItem[]): Promise<void> {
    // One run at a time, as the effect that calls this may fire again while feeds are still
    // loading.
    if (isPreloading) return;
    isPreloading = true;
    try {
      // The selected feed is taken out before the cut, so with eight tabs five of the seven others
      // are loaded.
      const others = items.filter(({ uri }) => uri !== readSelectedUri()).slice(0, MAX_PRELOADED_FEEDS);
      // One after another, to leave the network to the visible feed. Each is checked just before
      // its turn, since a click may have loaded it meanwhile. A failure ends the run, and the
      // feeds after it load when they are opened or on a later run.
      for (const { uri } of others) if (untrack(() => isMissing(uri))) await loadPage(uri);
    } finally {
      isPreloading = false;
    }
  }

  async function loadPageData(): Promise<void> {
    if (isAuthenticated) {
      // No feed needs the profile: without one only the composer's button is missing.
      declarative
        .ensureCurrentUser()
        .catch((error: unknown) => console.warn("Error loading current user:", error));
    }
    // The one step that is awaited, so its failure reaches the caller, while a missing profile is
    // merely logged.
    await declarative.ensurePinnedItems();
  }

  async function scrollAndReloadFeed(): Promise<void> {
    if (window.scrollY > 0) window.scrollTo({ top: 0, behavior: getScrollBehavior() });
    // Raised for a reload that the reader asked for, so that background loading does not show the
    // header's spinner.
    state.$isReloadingFeed.set(true);
    try {
      await loadPage(readSelectedUri(), { reload: true });
    } finally {
      // Lowered after a failure too, or the flag would stay set for later loads.
      state.$isReloadingFeed.set(false);
    }
  }

  async function handleTabClick(uri: string): Promise<void> {
    const before = readSelectedUri();
    if (uri === before) {
      await scrollAndReloadFeed();
      return;
    }
    // Read while the old feed is still on the page; after the switch the number would belong to
    // another feed.
    feedScrollState.set(before, window.scrollY);
    // Keeps the contents of the feed being left in the page, so coming back needs no new drawing
    // and its height is there for the stored offset.
    state.$materializedFeedUris.add(before);
    mutations.setSelectedFeedUri(uri);
    // The new feed gets its height from the next draw, and until then the window could not scroll
    // to its place.
    await raf();
    window.scrollTo({ top: feedScrollState.get(uri) ?? 0, behavior: "instant" });
    // Comes after the scroll, so it looks at the posts that are really in view in the feed just
    // opened.
    seenPosts?.check(uri);
  }
  const logFailure = (error: unknown) => console.error("[home] could not load the feed", error);

  /** The composer itself tells of a post that could not be sent. */
  function composePost(): void {
    const currentUser = untrack(() => derived.$currentUser.get());
    if (currentUser) void postComposerService?.composePost({ currentUser });
  }

  const reportFailedFeedback = (error: unknown) => {
    console.warn("Could not send feedback", error);
    showToast("Failed to send feedback", { style: "error" });
  };
  // Sends the feedback without waiting for the answer, then makes sure that the message which
  // takes the post's place can be seen.
  async function handleShowLess(
    post: PostView,
    feedContext: string | null,
    item: HydratedPinnedItem,
  ): Promise<void> {
    mutations
      .sendShowLessInteraction(post.uri, item.uri, feedContext, getProxyOf(item))
      .catch(reportFailedFeedback);
    // Drawn in the next frame, after the change has reached the screen's effect.
    await raf();
    await raf();
    // Limited to one feed, because the same post may have a message in a hidden one. Both
    // addresses are escaped for use inside the quoted attributes.
    const selector = `.feed-item[data-feed-generator-uri="${CSS.escape(item.uri)}"] .feed-feedback-message[data-post-uri="${CSS.escape(post.uri)}"]`;
    const message = root.querySelector(selector);
    if (!message) return;
    const { top, bottom } = message.getBoundingClientRect();
    // Moves the page only if the message lies wholly outside the window. In a window 800 high, a
    // top of 820 or a bottom of -10 scrolls; a message that is partly visible stays put.
    if (top >= window.innerHeight || bottom <= 0) message.scrollIntoView({ block: "center" });
  }
  function handleShowMore(post: PostView, feedContext: string | null, item: HydratedPinnedItem): void {
    // The second argument handles a failed request, so a reader sees one of the two toasts and not
    // both.
    mutations
      .sendShowMoreInteraction(post.uri, item.uri, feedContext, getProxyOf(item))
      .then(() => showToast("Feedback sent to feed operator"), reportFailedFeedback);
  }

  // A feed that has not loaded counts as 0 posts and so as whole, as does one with 5. One with 6
  // stays cut until its address is in the set.
  const isDrawnWhole = (uri: string) =>
    state.$completeFeedUris.has(uri) ||
    (derived.$hydratedFeeds.get(uri)?.feed.length ?? 0) <= FIRST_POST_COUNT;

  /** Drawn anew only when something of this feed has changed: a like in one must not cost a look at all others. */
  function feedContentsTemplate(item: HydratedPinnedItem): unknown {
    const { uri } = item;
    const { error, loading } = requests.statusStore.$statuses.get(`loadNextFeedPage-${uri}`);
    // True only for a new attempt after an error. Ordinary loading of further pages leaves it
    // false, so it does not force the posts to be drawn again.
    const isRetrying = error !== null && loading;
    const feed = derived.$hydratedFeeds.get(uri);
    const isComplete = isDrawnWhole(uri);
    const currentUser = derived.$currentUser.get();
    const showLessInteractions = derived.$showLessInteractions.get(uri);
    // The template runs again only when one of these values is another than last time, compared by
    // identity. Anything new that the template reads and that can change must be added here, or
    // the page would keep showing the old state.
    const inputs = [item, feed, isComplete, currentUser, showLessInteractions, error, isRetrying];
    // The posts are cut to five while the feed is incomplete, and loading more and the end message
    // are held back too: the end of the cut list is not the end of the feed.
    return guard(inputs, () =>
      postFeedTemplate({
        feed: feed && !isComplete ? { ...feed, feed: feed.feed.slice(0, FIRST_POST_COUNT) } : feed,
        currentUser,
        isAuthenticated,
        feedGenerator: asFeedGenerator(item),
        hiddenPostUris: showLessInteractions.flatMap((interaction) => interaction.item ?? []),
        postInteractionHandler: interactionHandlers.postInteractionHandler,
        enableFeedFeedback: acceptsFeedback(item),
        onClickShowLess: (post, feedContext) => void handleShowLess(post, feedContext, item),
        onClickShowMore: (post, feedContext) => handleShowMore(post, feedContext, item),
        onLoadMore: isComplete ? () => loadPage(uri) : undefined,
        showEndMessage: isComplete,
        failure: feedErrorTemplate(requests, uri, "creator" in item ? item.creator : null),
        pluginService,
      }),
    );
  }

  function scheduleMaterializeFeeds(items: readonly HydratedPinnedItem[]): void {
    // Read untracked, since the set is written by the very work scheduled here. Once every feed is
    // in it, nothing more is scheduled.
    const uris = items
      .map(({ uri }) => uri)
      .filter((uri) => !untrack(() => state.$materializedFeedUris.has(uri)));
    if (uris.length === 0) return;
    materializing.schedule(() => {
      for (const uri of uris) state.$materializedFeedUris.add(uri);
    });
  }

  /** One feed at a time, so that no single frame has to draw them all; the one that is read comes first. */
  function scheduleCompleteFeeds(feeds: readonly HydratedPinnedItem[], selectedUri: string): void {
    // A feed qualifies when it is not yet complete, has contents on the page, and its posts have
    // arrived.
    const isWaiting = (uri: string) =>
      !state.$completeFeedUris.has(uri) &&
      (uri === selectedUri || state.$materializedFeedUris.has(uri)) &&
      derived.$hydratedFeeds.get(uri) !== null;
    // The selected feed stands in front and may occur again further back, which does no harm
    // because the search stops at the first match.
    const next = untrack(() => [selectedUri, ...feeds.map(({ uri }) => uri)].find(isWaiting));
    if (next === undefined) return;
    // Adding the address causes another draw, and that draw schedules the next feed. The chain
    // ends when no feed is waiting.
    completing.schedule(() => state.$completeFeedUris.add(next), { timeoutMs: MAX_REST_DELAY_MS });
  }

  function draw(): void {
    const items = $items.get();
    const selectedUri = getSelectedUri();
    // The spinner needs all three: a reload that was asked for, a request still running, and posts
    // already on the page.
    const isReloading =
      state.$isReloadingFeed.get() &&
      requests.statusStore.$statuses.get(`loadNextFeedPage-${selectedUri}`).loading &&
      derived.$hydratedFeeds.get(selectedUri) !== null;
    const failure = requestErrorTemplate(requests, "loadPinnedItems", "Error loading feeds");
    // Visitors have one feed, and it may be gone.
    const isWithoutFeeds = items?.length === 0;
    // An empty list counts as a failure even without an error. A list still loading does so only
    // once its request has failed.
    const hasFailed = isWithoutFeeds || (items === null && failure !== null);
    // The timeline is read while the other tabs are still on their way.
    const feeds = items ?? (selectedUri === FOLLOWING_FEED_URI && !hasFailed ? [TIMELINE] : []);
    // Every feed keeps its container, keyed by address, so a change of tab merely toggles which
    // one is hidden. A container stays empty until its feed is selected or its turn for drawing
    // ahead has come.
    render(
      html`<div id="home-view">
        ${headerTemplate({
          leftButton: "menu",
          onClickMenuButton: () => layout?.openSidebar(),
          showLoadingSpinner: isReloading,
          rightItemTemplate: () =>
            html`<a class="header-icon-link" href="/feeds" aria-label="Feeds">${hashtagIconTemplate()}</a>`,
          bottomItemTemplate: () => html`<tab-bar
            .tabs=${(items ?? []).map(({ uri, displayName }) => ({ value: uri, label: displayName }))}
            active-tab=${selectedUri}
            @tab-click=${(event: CustomEvent<string>) => handleTabClick(event.detail).catch(logFailure)}
          ></tab-bar>`,
        })}
        <main>
          ${hasFailed ? (failure ?? loadErrorTemplate("Error loading feeds")) : nothing}
          ${items === null && feeds.length === 0 && !hasFailed ? postFeedTemplate({ feed: null }) : nothing}
          ${repeat(
            feeds,
            ({ uri }) => uri,
            (item) => html`<div
              class=${classnames("feed-container", { unfinished: item.uri === selectedUri && !isDrawnWhole(item.uri) })}
              ?hidden=${item.uri !== selectedUri}
            >
              ${
                item.uri === selectedUri || state.$materializedFeedUris.has(item.uri)
                  ? feedContentsTemplate(item)
                  : nothing
              }
            </div>`,
          )}
        </main>
        ${derived.$currentUser.get() ? floatingComposeButtonTemplate({ onClick: composePost }) : nothing}
      </div>`,
      root,
    );
    scheduleCompleteFeeds(feeds, selectedUri);
    // While the tabs are unknown the timeline alone may be on the page. Watching seen posts and
    // drawing ahead both wait for the real items.
    if (!items) return;
    seenPosts?.sync(items);
    // Follows the render, because it works on elements that must already be there. The context is
    // looked up when asked for, untracked, so new contexts alone do not redraw the screen.
    seenPosts?.register(root, (feedUri, postUri) =>
      untrack(() => $feedContextsByFeedUri.get().get(feedUri)?.get(postUri) ?? null),
    );
    scheduleMaterializeFeeds(items);
  }

  /** Another screen may have chosen another feed; the offset that was restored belongs to the old one. */
  async function followFeedChange({ scrollY }: PageShowDetail): Promise<void> {
    // Takes the noted address and clears it at once, so the next time the page is hidden a new one
    // can be noted.
    const selectedUri = readSelectedUri();
    const uriBefore = feedUriAtHide;
    feedUriAtHide = null;
    // No address means a first showing; the same address means the restored offset is already
    // right.
    if (uriBefore === null || uriBefore === selectedUri) return;
    // The offset passed in was measured on the feed that was left, so it is filed there before the
    // window moves to the new feed's own place, or to 0 if it has none.
    feedScrollState.set(uriBefore, scrollY);
    await raf();
    window.scrollTo({ top: feedScrollState.get(selectedUri) ?? 0, behavior: "instant" });
  }

  bindPageTitle(root, () => $selectedItem.get()?.displayName);
  pageEffect(root, draw);
  pageEffect(root, loadSelectedFeed);
  // Runs again when the pinned items change; feeds that are loaded, loading or failed are then
  // passed over.
  pageEffect(root, () => {
    preloadHiddenFeeds($items.get() ?? []).catch((error: unknown) =>
      console.warn("Error preloading feeds:", error),
    );
  });
  bindToPage<Event>(root, layout, "active-nav-click", (event) => {
    // The click is answered here with a scroll to the top and a reload in place of its usual
    // effect.
    event.preventDefault();
    scrollAndReloadFeed().catch(logFailure);
  });
  // Lets other parts of the page choose a feed by its address, with the same handling as a click
  // on its tab.
  bindToPage<CustomEvent<string>>(root, window, "home-feed-select", (event) => {
    handleTabClick(event.detail).catch(logFailure);
  });
  onPageShow(root, (detail) => {
    // Watching resumes on every showing, as hiding the page ends it.
    seenPosts?.connect();
    void followFeedChange(detail);
    loadPageData().catch((error: unknown) => console.error("Error loading the home screen:", error));
  });
  onPageHide(root, () => {
    // Left twice when the reader turns back before the next page has come; only the first time counts.
    feedUriAtHide ??= readSelectedUri();
    seenPosts?.disconnect();
    // Pending drawing is dropped with the page, so a hidden screen does no more of it.
    materializing.cancel();
    completing.cancel();
  });

  // Checked once when the screen is created, not on later showings. A visitor who is not signed in
  // just gets the home screen.
  if (window.location.pathname === "/intent/compose" && isAuthenticated) {
    composeOnArrival().catch((error: unknown) => console.error("Could not open the composer", error));
  }

  /** The address asked for a new post; whoever has gone on meanwhile no longer wants it here. */
  async function composeOnArrival(): Promise<void> {
    // The composer needs the profile and would silently not open without it, so this waits for it
    // first.
    await declarative.ensureCurrentUser();
    if (!presence.isPresent) return;
    // Replaces the address without adding a history entry, so reloading the page does not open the
    // composer a second time.
    window.history.replaceState(null, "", "/");
    composePost();
  }
}
