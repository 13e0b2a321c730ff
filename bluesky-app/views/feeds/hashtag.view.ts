/*
 * Shows the posts under one hashtag in two tabs, "Top" and "Latest". The chosen sort lives in a
 * signal; clicking a tab changes it, the page effect draws again, and a request fills the tab if
 * it has no posts yet. Both tabs stay in the page with one hidden, and their scroll offsets are
 * kept apart, so going back to a tab finds it as it was left.
 */
import { html, render } from "lit-html";
import "../../ui/controls/tab-bar.ts";
import { HASHTAG_FEED_PAGE_SIZE } from "../../core/config.ts";
import { formatTag } from "../../core/dataHelpers.ts";
import { scrollToTop } from "../../core/page/heldPlace.ts";
import { bindPageTitle, onPageShow, pageEffect } from "../../core/router.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { TabOffsets } from "../shared/scrolling.ts";

type Sort = "top" | "latest";
const TABS: { value: Sort; label: string }[] = [
  { value: "top", label: "Top" },
  { value: "latest", label: "Latest" },
];

/**
 * Created anew for each opened hashtag screen, so a screen begins with "top".
 */
class HashtagState extends ReactiveStore {
  $currentSort = new Signal.State<Sort>("top");
}

export async function hashtagView({ root, params, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  // A route without a tag gives an empty string, so keys and title can still be built.
  const hashtag = params.tag ?? "";
  const title = formatTag(hashtag);
  const state = new HashtagState("hashtagView");
  const feedScrollState = new TabOffsets<Sort>();
  // One key per tag and sort, such as "cats-top". Cached posts are found under it, and the request
  // id adds a prefix to it, so the error shown in a tab belongs to that tab's own request.
  const keyOf = (sort: Sort) => `${hashtag}-${sort}`;
  const getRequestId = (sort: Sort) => `loadHashtagFeed-${keyOf(sort)}`;
  // Untracked, for handlers and hooks that need the present value without depending on it.
  const readSort = () => untrack(() => state.$currentSort.get());
  const loadPage = (sort: Sort, options: { reload?: boolean } = {}) =>
    requests.loadHashtagFeed(hashtag, sort, { limit: HASHTAG_FEED_PAGE_SIZE, ...options });

  async function handleTabClick(sort: Sort): Promise<void> {
    const before = readSort();
    // A click on the open tab means "take me up and refresh", so it never touches the stored
    // offsets.
    if (sort === before) {
      scrollToTop();
      await loadPage(sort, { reload: true });
      return;
    }
    // Must come before the sort changes: the window still shows the old tab, and its offset would
    // otherwise be filed after the page has changed.
    feedScrollState.store(before);
    state.$currentSort.set(sort);
    await feedScrollState.restore(sort);
    // Loads on the first visit to a tab. Posts already there are shown as they are, and a fresh
    // copy needs a second click.
    if (!untrack(() => derived.$hydratedHashtagFeeds.get(keyOf(sort)))) await loadPage(sort);
  }
  const logFailure = (error: unknown) => console.error(`Error loading ${title}`, error);

  bindPageTitle(root, () => title);
  // Both feeds are read here, the hidden one too, so posts that arrive for it are drawn before it
  // is opened.
  pageEffect(root, () => {
    const currentSort = state.$currentSort.get();
    render(
      html`<div id="hashtag-view">
        ${headerTemplate({
          title,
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
                currentUserDid: derived.$currentUserDid.get(),
                isAuthenticated,
                coversMuted: true,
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
    // Refreshes the sort that is selected now, not "top" by default. A restored page keeps its
    // posts and its place.
    if (action !== "restore") loadPage(readSort(), { reload: true }).catch(logFailure);
  });
}
