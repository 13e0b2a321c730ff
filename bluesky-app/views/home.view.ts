import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import "../components/tab-bar.ts";
import { FEED_PAGE_SIZE, FOLLOWING_FEED_URI, LOGGED_OUT_FEED_URI } from "../config.ts";
import type { HydratedPinnedItem } from "../dataLayer/derived.ts";
import { WelcomeModal } from "../modals/welcomeModal.ts";
import { linkToProfile } from "../navigation.ts";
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
import { postFeedTemplate } from "../templates/postFeed.ts";
import { showToast } from "../toasts.ts";
import { raf } from "../utils.ts";
import type { ScreenCall, ViewContext } from "../viewContext.ts";
import type { PostView } from "../wire.ts";
import { whenIdle } from "./home/idle.ts";
import { acceptsFeedback, getProxyOf, SeenPostObservers } from "./home/seenPosts.ts";

const WELCOME_SEEN_KEY = "welcome-modal-seen";
const MAX_PRELOADED_FEEDS = 5;
const PAGE_OPTIONS = { limit: FEED_PAGE_SIZE + 1 };

class HomeState extends ReactiveStore {
  $isReloadingFeed = new Signal.State(false);
  /** Hidden feeds whose contents are drawn already, so that a change of tab is instant. */
  $materializedFeedUris = new SignalSet<string>();
  $havePinnedItemsFailed = new Signal.State(false);
}

function greetVisitor({ isAuthenticated, pluginService }: ViewContext): void {
  if (isAuthenticated || pluginService.isPreviewMode() || sessionStorage.getItem(WELCOME_SEEN_KEY)) return;
  sessionStorage.setItem(WELCOME_SEEN_KEY, "true");
  void WelcomeModal.open();
}

function feedErrorTemplate(item: HydratedPinnedItem): TemplateResult {
  const creator = "creator" in item ? item.creator : null;
  return html`<div class="empty-state feed-error">
    <strong>An issue occurred when contacting the feed server.</strong>
    <p>Please let the feed owner know about this issue.</p>
    ${creator ? html`<a class="rounded-button quiet-button" href=${linkToProfile(creator)}>View profile</a>` : nothing}
    <button type="button" class="rounded-button" @click=${() => window.location.reload()}>Try again</button>
  </div>`;
}

/** The start page: one feed at a time, the pinned others a tab away. */
export async function homeView({ root, layout, context }: ScreenCall): Promise<void> {
  const { dataLayer, api, isAuthenticated, pluginService, postComposerService, interactionHandlers } =
    context;
  const { derived, declarative, requests, mutations } = dataLayer;
  const state = new HomeState("homeView");
  const feedScrollState = new Map<string, number>();
  const seenPosts = isAuthenticated ? new SeenPostObservers(api) : null;
  let cancelMaterializing: (() => void) | null = null;
  let isShown = false;
  let feedUriAtHide: string | null = null;

  const getSelectedUri = () => derived.$selectedFeedUri.get() ?? FOLLOWING_FEED_URI;
  const readSelectedUri = () => untrack(getSelectedUri);
  if (untrack(() => derived.$selectedFeedUri.get()) === null) {
    mutations.setSelectedFeedUri(isAuthenticated ? FOLLOWING_FEED_URI : LOGGED_OUT_FEED_URI);
  }
  greetVisitor(context);

  const $currentPinnedItem = new Signal.Computed(
    () => derived.$hydratedPinnedItems.get()?.find(({ uri }) => uri === getSelectedUri()) ?? null,
  );
  const $feedContextsByFeedUri = new Signal.Computed(() => {
    const items = derived.$hydratedPinnedItems.get() ?? [];
    return new Map(
      items.map(({ uri }) => {
        const feed = derived.$hydratedFeeds.get(uri)?.feed ?? [];
        return [uri, new Map(feed.map(({ post, feedContext }) => [post.uri, feedContext ?? null]))];
      }),
    );
  });

  const loadPage = (uri: string, options: { reload?: boolean } = {}) => {
    const items = untrack(() => derived.$hydratedPinnedItems.get());
    const type = items?.find((item) => item.uri === uri)?.type ?? "feed";
    return requests.loadNextFeedPage({ type, uri }, { ...PAGE_OPTIONS, ...options });
  };

  async function preloadHiddenFeeds(): Promise<void> {
    const items = untrack(() => derived.$hydratedPinnedItems.get()) ?? [];
    const others = items.filter(({ uri }) => uri !== readSelectedUri()).slice(0, MAX_PRELOADED_FEEDS);
    for (const { uri } of others) if (!dataLayer.hasCachedFeed(uri)) await loadPage(uri);
  }

  async function loadPageData(): Promise<void> {
    try {
      await declarative.ensurePinnedItems();
      state.$havePinnedItemsFailed.set(false);
    } catch (error) {
      state.$havePinnedItemsFailed.set(true);
      throw error;
    }
    preloadHiddenFeeds().catch((error: unknown) => console.warn("Error preloading feeds:", error));
    if (isAuthenticated) {
      // The timeline needs no profile: without one only the composer's button is missing.
      await declarative
        .ensureCurrentUser()
        .catch((error: unknown) => console.warn("Error loading current user:", error));
    }
    const selectedUri = readSelectedUri();
    if (!dataLayer.hasCachedFeed(selectedUri)) await loadPage(selectedUri);
  }

  async function scrollAndReloadFeed(): Promise<void> {
    if (window.scrollY > 0) window.scrollTo({ top: 0, behavior: "smooth" });
    state.$isReloadingFeed.set(true);
    try {
      await loadPage(readSelectedUri(), { reload: true });
    } finally {
      state.$isReloadingFeed.set(false);
    }
  }

  async function handleTabClick(uri: string): Promise<void> {
    const before = readSelectedUri();
    if (uri === before) {
      await scrollAndReloadFeed();
      return;
    }
    feedScrollState.set(before, window.scrollY);
    state.$materializedFeedUris.add(before);
    mutations.setSelectedFeedUri(uri);
    await raf();
    window.scrollTo({ top: feedScrollState.get(uri) ?? 0, behavior: "instant" });
    if (!dataLayer.hasCachedFeed(uri)) await loadPage(uri);
    seenPosts?.check(uri);
  }
  const logFailure = (error: unknown) => console.error("[home] could not load the feed", error);

  async function composePost(): Promise<void> {
    const currentUser = untrack(() => derived.$currentUser.get());
    if (currentUser) await postComposerService?.composePost({ currentUser });
  }

  const reportFailedFeedback = (error: unknown) => {
    console.warn("Could not send feedback", error);
    showToast("Failed to send feedback", { style: "error" });
  };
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
    const selector = `.feed-item[data-feed-generator-uri="${CSS.escape(item.uri)}"] .feed-feedback-message[data-post-uri="${CSS.escape(post.uri)}"]`;
    const message = root.querySelector(selector);
    const rect = message?.getBoundingClientRect();
    if (rect && rect.top <= window.innerHeight && rect.bottom >= 0)
      message?.scrollIntoView({ block: "nearest" });
  }
  function handleShowMore(post: PostView, feedContext: string | null, item: HydratedPinnedItem): void {
    mutations
      .sendShowMoreInteraction(post.uri, item.uri, feedContext, getProxyOf(item))
      .then(() => showToast("Feedback sent to feed operator"), reportFailedFeedback);
  }

  function feedContentsTemplate(item: HydratedPinnedItem): TemplateResult {
    const { uri } = item;
    if (requests.statusStore.$statuses.get(`loadNextFeedPage-${uri}`).error) return feedErrorTemplate(item);
    return postFeedTemplate({
      feed: derived.$hydratedFeeds.get(uri),
      currentUser: derived.$currentUser.get(),
      isAuthenticated,
      feedGenerator: item as never,
      hiddenPostUris: (derived.$showLessInteractions.get(uri) ?? []).flatMap(
        (interaction) => interaction.item ?? [],
      ),
      postInteractionHandler: interactionHandlers.postInteractionHandler,
      enableFeedFeedback: acceptsFeedback(item),
      onClickShowLess: (post, feedContext) => void handleShowLess(post, feedContext, item),
      onClickShowMore: (post, feedContext) => handleShowMore(post, feedContext, item),
      onLoadMore: () => loadPage(uri),
      showEndMessage: true,
      pluginService,
    });
  }

  function scheduleMaterializeFeeds(items: readonly HydratedPinnedItem[]): void {
    if (cancelMaterializing) return;
    const uris = items
      .map(({ uri }) => uri)
      .filter((uri) => !untrack(() => state.$materializedFeedUris.has(uri)));
    if (uris.length === 0) return;
    cancelMaterializing = whenIdle(() => {
      cancelMaterializing = null;
      for (const uri of uris) state.$materializedFeedUris.add(uri);
    });
  }

  function draw(): void {
    const items = derived.$hydratedPinnedItems.get();
    const selectedUri = getSelectedUri();
    const isReloading =
      state.$isReloadingFeed.get() &&
      requests.statusStore.$statuses.get(`loadNextFeedPage-${selectedUri}`).loading &&
      derived.$hydratedFeeds.get(selectedUri) !== null;
    const hasFailed = items === null && state.$havePinnedItemsFailed.get();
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
          ${
            hasFailed
              ? html`<div class="empty-state">
                  <strong>Error loading feeds</strong>
                  <button type="button" class="rounded-button" @click=${() => window.location.reload()}>Try again</button>
                </div>`
              : nothing
          }
          ${items === null && !hasFailed ? postFeedTemplate({ feed: null }) : nothing}
          ${repeat(
            items ?? [],
            ({ uri }) => uri,
            (item) => html`<div class="feed-container" ?hidden=${item.uri !== selectedUri}>
              ${
                item.uri === selectedUri || state.$materializedFeedUris.has(item.uri)
                  ? feedContentsTemplate(item)
                  : nothing
              }
            </div>`,
          )}
        </main>
        ${derived.$currentUser.get() ? floatingComposeButtonTemplate({ onClick: () => void composePost() }) : nothing}
      </div>`,
      root,
    );
    if (!items) return;
    seenPosts?.sync(items);
    seenPosts?.register(root, (feedUri, postUri) =>
      untrack(() => $feedContextsByFeedUri.get().get(feedUri)?.get(postUri) ?? null),
    );
    scheduleMaterializeFeeds(items);
  }

  /** Another screen may have chosen another feed; the offset that was restored belongs to the old one. */
  async function followFeedChange({ scrollY }: PageShowDetail): Promise<void> {
    const selectedUri = readSelectedUri();
    if (feedUriAtHide === null || feedUriAtHide === selectedUri) return;
    feedScrollState.set(feedUriAtHide, scrollY);
    await raf();
    window.scrollTo({ top: feedScrollState.get(selectedUri) ?? 0, behavior: "instant" });
  }

  bindPageTitle(root, () => $currentPinnedItem.get()?.displayName);
  pageEffect(root, draw, { debugName: "homeView" });
  bindToPage<Event>(root, layout, "active-nav-click", (event) => {
    event.preventDefault();
    scrollAndReloadFeed().catch(logFailure);
  });
  bindToPage<CustomEvent<string>>(root, window, "home-feed-select", (event) => {
    handleTabClick(event.detail).catch(logFailure);
  });
  onPageShow(root, (detail) => {
    isShown = true;
    seenPosts?.connect();
    void followFeedChange(detail);
    loadPageData().catch((error: unknown) => console.error("Error loading the home screen:", error));
  });
  onPageHide(root, () => {
    isShown = false;
    feedUriAtHide = readSelectedUri();
    seenPosts?.disconnect();
    cancelMaterializing?.();
    cancelMaterializing = null;
  });

  if (window.location.pathname === "/intent/compose" && isAuthenticated) {
    onPageShow(root, composeOnce());
  }

  /** The address asked for a new post: once, and only while this page is still the one that is shown. */
  function composeOnce(): () => void {
    let isPending = true;
    return () => {
      if (!isPending) return;
      isPending = false;
      declarative
        .ensureCurrentUser()
        .then(() => {
          if (!isShown) return undefined;
          window.history.replaceState(null, "", "/");
          return composePost();
        })
        .catch((error: unknown) => console.error("Could not open the composer", error));
    };
  }
}
