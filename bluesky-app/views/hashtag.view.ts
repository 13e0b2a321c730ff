/*
 * Shows the posts under one hashtag, sorted by "Top" or "Latest". A click on a tab sets the sort
 * signal, the page effect draws again, and posts are requested if that tab has none. The view
 * measures and restores the window's scroll offset itself, one number per tab, because both tabs
 * share the same window.
 */
import { html, render } from "lit-html";
import "../components/tab-bar.ts";
import { HASHTAG_FEED_PAGE_SIZE } from "../config.ts";
import { bindPageTitle, onPageShow, pageEffect } from "../router.ts";
import { ReactiveStore, Signal, untrack } from "../signals.ts";
import { headerTemplate } from "../templates/header.ts";
import { requestErrorTemplate } from "../templates/loadError.ts";
import { postFeedTemplate } from "../templates/postFeed.ts";
import { getScrollBehavior, raf } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";

type Sort = "top" | "latest";
const TABS: { value: Sort; label: string }[] = [
  { value: "top", label: "Top" },
  { value: "latest", label: "Latest" },
];

class HashtagState extends ReactiveStore {
  $currentSort = new Signal.State<Sort>("top");
}

export async function hashtagView({ root, params, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  // A missing tag becomes an empty string, which keeps the title and the keys below well formed.
  const hashtag = params.tag ?? "";
  const state = new HashtagState("hashtagView");
  // Lives as long as this screen; a tab that was never left has no entry.
  const feedScrollState = new Map<Sort, number>();
  // Tag and sort together, for example "cats-latest", so the tabs share neither posts nor request
  // status.
  const keyOf = (sort: Sort) => `${hashtag}-${sort}`;
  const getRequestId = (sort: Sort) => `loadHashtagFeed-${keyOf(sort)}`;
  const readSort = () => untrack(() => state.$currentSort.get());
  // Without reload this serves both the first page and loading more; with reload the request is
  // told to start afresh.
  const loadPage = (sort: Sort, options: { reload?: boolean } = {}) =>
    requests.loadHashtagFeed(hashtag, sort, { limit: HASHTAG_FEED_PAGE_SIZE, ...options });

  async function handleTabClick(sort: Sort): Promise<void> {
    const before = readSort();
    if (sort === before) {
      // Skipped at the top, where there is nothing to scroll. The refresh below happens either
      // way.
      if (window.scrollY > 0) window.scrollTo({ top: 0, behavior: getScrollBehavior() });
      await loadPage(sort, { reload: true });
      return;
    }
    // Measured before the sort changes, while the window still belongs to the tab being left.
    feedScrollState.set(before, window.scrollY);
    state.$currentSort.set(sort);
    // Only the redrawn page is tall enough for the other tab's place.
    await raf();
    // A tab opened for the first time starts at 0. If "top" was left at 900, returning to it jumps
    // there at once, with no animation across the posts.
    window.scrollTo({ top: feedScrollState.get(sort) ?? 0, behavior: "instant" });
    // Posts already loaded are not requested again on a change of tab. The check is made after the
    // scroll, so waiting for the network does not delay the jump.
    if (!untrack(() => derived.$hydratedHashtagFeeds.get(keyOf(sort)))) await loadPage(sort);
  }
  // Page loads and tab clicks both end here; the reader sees the failure through the request's
  // status in the feed itself.
  const logFailure = (error: unknown) => console.error(`Error loading #${hashtag}`, error);

  bindPageTitle(root, () => `#${hashtag}`);
  // Draws both tabs each time and hides one. Its elements stay in the page, so a switch back has
  // its full height again and the stored offset can be reached.
  pageEffect(root, () => {
    const currentSort = state.$currentSort.get();
    render(
      html`<div id="hashtag-view">
        ${headerTemplate({
          title: `#${hashtag}`,
          bottomItemTemplate: () => html`<tab-bar
            full-width
            .tabs=${TABS}
            active-tab=${currentSort}
            @tab-click=${(event: CustomEvent<Sort>) => handleTabClick(event.detail).catch(logFailure)}
          ></tab-bar>`,
        })}
        <main>
          ${TABS.map(
            ({ value: sort }) => html`<div class="feed-container" ?hidden=${sort !== currentSort}>
              ${postFeedTemplate({
                feed: derived.$hydratedHashtagFeeds.get(keyOf(sort)),
                currentUser: derived.$currentUser.get(),
                isAuthenticated,
                postInteractionHandler: interactionHandlers.postInteractionHandler,
                onLoadMore: () => loadPage(sort),
                failure: requestErrorTemplate(requests, getRequestId(sort), "Error loading posts"),
                pluginService,
              })}
            </div>`,
          )}
        </main>
      </div>`,
      root,
    );
  });
  onPageShow(root, ({ action }) => {
    // Only the selected sort is refreshed. A restored page is left alone, so the posts under the
    // reader do not change.
    if (action !== "restore") loadPage(readSort(), { reload: true }).catch(logFailure);
  });
}
