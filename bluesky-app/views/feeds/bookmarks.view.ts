/*
 * Shows the reader's saved posts. One effect draws the page from the signals it reads, and loading
 * merely fills the store behind them. Showing the page anew or clicking its active tab reloads the
 * list, while reaching the end of the feed asks for more.
 */
import { html, render } from "lit-html";
import { BOOKMARKS_PAGE_SIZE } from "../../core/config.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../../core/router.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ScreenCall } from "../../viewContext.ts";

const TITLE = "Saved Posts";
const logFailure = (error: unknown) => console.error("Error loading saved posts", error);

export async function bookmarksView({ root, layout, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  // Asks for one post more than the page size. The options are spread last, so `reload` is added
  // just where it is wanted.
  const loadPage = (options: { reload?: boolean } = {}) =>
    requests.loadBookmarks({ limit: BOOKMARKS_PAGE_SIZE + 1, ...options });

  bindPageTitle(root, () => TITLE);
  pageEffect(root, () => {
    // Runs again for each change of the signals read inside, so no loader has to draw by itself.
    render(
      html`<div id="bookmarks-view">
        ${headerTemplate({ title: TITLE })}
        <main>
          ${postFeedTemplate({
            feed: derived.$hydratedBookmarks.get(),
            currentUser: derived.$currentUser.get(),
            currentUserDid: derived.$currentUserDid.get(),
            isAuthenticated,
            postInteractionHandler: interactionHandlers.postInteractionHandler,
            onLoadMore: () => loadPage(),
            emptyMessage: "No saved posts yet!",
            failure: requestErrorTemplate(requests, "loadBookmarks", "Error loading saved posts"),
            pluginService,
          })}
        </main>
      </div>`,
      root,
    );
  });
  onPageShow(root, ({ action }) => {
    // Coming back through history keeps the posts already loaded.
    if (action !== "restore") loadPage({ reload: true }).catch(logFailure);
  });
  bindToPage(root, layout, "active-nav-click", () => {
    loadPage({ reload: true }).catch(logFailure);
  });
}
