import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import "../../ui/controls/tab-bar.ts";
import { FOLLOWING_FEED_URI, LOGGED_OUT_FEED_URI } from "../../core/config.ts";
import { hashtagIconTemplate } from "../../core/icons.ts";
import { onceShown } from "../../core/pageLife/drawnAhead.ts";
import { bindPageTitle, bindToPage, onPageHide, onPageShow, pageEffect } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import { classnames, isTouchOnlyDevice, offerFromModule, wait } from "../../core/utils.ts";
import { TIMELINE } from "../../dataLayer/derived.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { loadErrorTemplate, requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ScreenCall, ViewContext } from "../../viewContext.ts";
import { composeButtonTemplate } from "../shared/composeButton.ts";
import { keepFeeds } from "../shared/keptFeeds.ts";
import { type PagePresence, watchPresence } from "../shared/pagePresence.ts";
import { DrawnFeeds } from "./drawnFeeds.ts";
import { type FeedSurroundings, feedContentsTemplate } from "./feedContents.ts";
import { HomeFeeds, logFeedFailure } from "./feeds.ts";
import { FeedTabs } from "./feedTabs.ts";
import { SeenPostObservers } from "./seenPosts.ts";

const WELCOME_SEEN_KEY = "welcome-modal-seen";
/** So long what was pressed may still be meant for a window that has just gone from above this one. */
const UNCOVERED_MS = 1000;

/** The start page: one feed at a time, the pinned others a tab away. */
export async function homeView({ root, layout, router, context }: ScreenCall): Promise<void> {
  const { dataLayer, api, isAuthenticated } = context;
  const { mutations } = dataLayer;
  selectFirstFeed(context);

  const feeds = new HomeFeeds(dataLayer);
  const drawnFeeds = new DrawnFeeds(dataLayer);
  const seenPosts = isAuthenticated ? new SeenPostObservers(api) : null;
  const tabs = new FeedTabs({ feeds, drawnFeeds, seenPosts, mutations });
  const presence = watchPresence(root);
  greetVisitor(context, presence);

  keepFeeds(
    root,
    dataLayer,
    dataLayer.dataStore.$feeds,
    () => (feeds.$items.get() ?? []).map(({ uri }) => uri),
    (uri) => uri === feeds.getSelectedUri(),
  );
  bindPageTitle(root, () => feeds.$selectedItem.get()?.displayName);
  pageEffect(root, () => {
    feeds.keepStandIn();
    render(homeTemplate({ root, layout, context, feeds, drawnFeeds, tabs }), root);
    const items = feeds.$items.get();
    drawnFeeds.scheduleCompleteFeeds(items ?? [], feeds.getSelectedUri());
    if (!items) return;
    seenPosts?.sync(items);
    seenPosts?.register(root, (feedUri, postUri) => feeds.getFeedContext(feedUri, postUri));
    drawnFeeds.scheduleMaterializeFeeds(items);
  });
  pageEffect(root, () => feeds.loadSelectedFeed());
  pageEffect(root, () => void feeds.preloadHiddenFeeds());

  bindToPage<Event>(root, layout, "active-nav-click", (event) => {
    event.preventDefault();
    tabs.scrollAndReloadFeed().catch(logFeedFailure);
  });
  bindToPage<CustomEvent<string>>(root, window, "home-feed-select", (event) => {
    tabs.handleTabClick(event.detail).catch(logFeedFailure);
  });
  onPageShow(root, (detail) => {
    seenPosts?.connect();
    void tabs.handlePageShow(detail);
    loadPageData(context).catch((error: unknown) => console.error("Error loading the home screen:", error));
    if (detail.action === "restore") return;
    composeOnArrival(context, router, presence).catch((error: unknown) =>
      console.error("Could not open the composer", error),
    );
  });
  onPageHide(root, () => {
    tabs.handlePageHide();
    feeds.forgetStandIn();
    seenPosts?.disconnect();
    drawnFeeds.cancel();
  });
}

function selectFirstFeed({ dataLayer, isAuthenticated }: ViewContext): void {
  if (untrack(() => dataLayer.derived.$selectedFeedUri.get()) !== null) return;
  dataLayer.mutations.setSelectedFeedUri(isAuthenticated ? FOLLOWING_FEED_URI : LOGGED_OUT_FEED_URI);
}

function greetVisitor({ isAuthenticated, pluginService }: ViewContext, presence: PagePresence): void {
  if (isAuthenticated || pluginService.isPreviewMode || sessionStorage.getItem(WELCOME_SEEN_KEY)) return;
  const greet = () =>
    offerFromModule(
      () => import("../../ui/modals/welcomeModal.ts"),
      ({ WelcomeModal }) => {
        if (!presence.isPresent) return undefined;
        sessionStorage.setItem(WELCOME_SEEN_KEY, "true");
        return WelcomeModal.open();
      },
    );
  onceShown(() => void greet());
}

/** The posts are loaded by the effects, as soon as it is known of which feed. */
async function loadPageData({ dataLayer, isAuthenticated }: ViewContext): Promise<void> {
  const { declarative } = dataLayer;
  if (isAuthenticated) {
    // No feed needs the profile: without one only the composer's button is missing.
    declarative
      .ensureCurrentUser()
      .catch((error: unknown) => console.warn("Error loading current user:", error));
  }
  await declarative.ensurePinnedItems();
}

/** Another site's window could close under a key that then sends the text which that site has put here. */
async function waitForFocus(): Promise<void> {
  if (document.hasFocus() || isTouchOnlyDevice()) return;
  await new Promise((resolve) => window.addEventListener("focus", resolve, { once: true }));
  await wait(UNCOVERED_MS);
}

/** Some addresses ask for a new post, and may bring its text; whoever has gone on meanwhile no longer wants it here. */
async function composeOnArrival(
  { dataLayer, isAuthenticated, postComposerService }: ViewContext,
  router: ScreenCall["router"],
  presence: PagePresence,
): Promise<void> {
  const { pathname, search } = window.location;
  if (pathname !== "/intent/compose" || !isAuthenticated) return;
  const currentUser = await dataLayer.declarative.ensureCurrentUser();
  await waitForFocus();
  if (!presence.isPresent) return;
  await router.go("/", { replace: true });
  if (router.currentPath !== "/") return;
  // The composer itself tells of a post that could not be sent.
  void postComposerService?.composePost({ currentUser, text: new URLSearchParams(search).get("text") });
}

function homeTemplate({
  layout,
  tabs,
  ...surroundings
}: FeedSurroundings & { layout: ScreenCall["layout"]; tabs: FeedTabs }): TemplateResult {
  const { context, feeds, drawnFeeds } = surroundings;
  const { derived, requests } = context.dataLayer;
  const items = feeds.$items.get();
  const selectedUri = feeds.getSelectedUri();
  const isReloading =
    tabs.$isReloadingFeed.get() &&
    requests.statusStore.$statuses.get(`loadNextFeedPage-${selectedUri}`).loading &&
    derived.$hydratedFeeds.get(selectedUri) !== null;
  const failure = requestErrorTemplate(requests, "loadPinnedItems", "Error loading feeds");
  // Visitors have one feed, and it may be gone.
  const isWithoutFeeds = items?.length === 0;
  const hasFailed = isWithoutFeeds || (items === null && failure !== null);
  // The timeline is read while the other tabs are still on their way.
  const shown = items ?? (selectedUri === FOLLOWING_FEED_URI && !hasFailed ? [TIMELINE] : []);
  return html`<div id="home-view">
    ${headerTemplate({
      leftButton: "menu",
      onClickMenuButton: () => layout?.openSidebar(),
      showLoadingSpinner: isReloading,
      rightItemTemplate: () =>
        html`<a class="header-icon-link" href="/feeds" aria-label="Feeds">${hashtagIconTemplate()}</a>`,
      bottomItemTemplate: () => html`<tab-bar
        .tabs=${(items ?? []).map(({ uri, displayName }) => ({ value: uri, label: displayName }))}
        active-tab=${selectedUri}
        @tab-click=${(event: CustomEvent<string>) => tabs.handleTabClick(event.detail).catch(logFeedFailure)}
      ></tab-bar>`,
    })}
    <main>
      ${hasFailed ? (failure ?? loadErrorTemplate("Error loading feeds")) : nothing}
      ${items === null && shown.length === 0 && !hasFailed ? postFeedTemplate({ feed: null }) : nothing}
      ${repeat(
        shown,
        ({ uri }) => uri,
        (item) => {
          const isSelected = item.uri === selectedUri;
          const isUnfinished = isSelected && !drawnFeeds.isDrawnWhole(item.uri);
          const isDrawn = isSelected || drawnFeeds.isReady(item.uri);
          return html`<div class=${classnames("feed-container", { unfinished: isUnfinished })} ?hidden=${!isSelected}>
            ${isDrawn ? feedContentsTemplate(item, surroundings) : nothing}
          </div>`;
        },
      )}
    </main>
    ${composeButtonTemplate(context)}
  </div>`;
}
