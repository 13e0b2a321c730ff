/*
 * Draws the screen of one feed and keeps it loaded. The route's parameters are first turned into a
 * feed URI, and that URI is the key for what follows: the requests, the derived signals, the pin
 * state and the error message. Requests put their results into the data layer, and the page effect
 * reads them from there and draws again, so no loader hands posts to a template directly. Signing
 * in and resolving the address have to finish before any page hook is registered.
 */
import { html, render, type TemplateResult } from "lit-html";
import { FEED_PAGE_SIZE } from "../../core/config.ts";
import { formatHandle } from "../../core/dataHelpers.ts";
import { pinIconTemplate } from "../../core/icons.ts";
import { getPermalinkForFeed, getPermalinkOrigin } from "../../core/navigation.ts";
import { bindPageTitle, onPageShow, pageEffect } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import { classnames } from "../../core/utils.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { getMenuPosition } from "../../ui/menus/menuPosition.ts";
import { copyToClipboard, menuGroupTemplate, openContextMenu } from "../../ui/menus/menus.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { getDidFromParams } from "../shared/addresses.ts";
import { feedErrorTemplate } from "../shared/feedError.ts";
import { keepFeeds } from "../shared/keptFeeds.ts";
import { watchPresence } from "../shared/pagePresence.ts";

const logFailure = (error: unknown) => console.warn("[feed] could not load", error);

function openFeedMenu(event: Event, permalink: string): void {
  const { hostname } = new URL(getPermalinkOrigin());
  openContextMenu(
    getMenuPosition(event),
    menuGroupTemplate(
      {
        icon: "open-line",
        label: `Open in ${hostname}`,
        onClick: () => window.open(permalink, "_blank", "noopener"),
      },
      {
        icon: "link-line",
        label: "Copy link to feed",
        onClick: () => copyToClipboard(permalink, "Link copied to clipboard"),
      },
    ),
  );
}

/** The posts of one custom feed. */
export async function feedDetailView({ root, params, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, identityResolver, isAuthenticated, pluginService, interactionHandlers } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  const { handleOrDid, rkey } = params;
  // A handle in the route is resolved to a DID first, because pins and cached feeds are looked up
  // by this exact string. With rkey "cats" the result ends in /app.bsky.feed.generator/cats.
  const feedUri = `at://${await getDidFromParams(params, identityResolver)}/app.bsky.feed.generator/${rkey}`;
  const presence = watchPresence(root);
  // Handed over as a function, so a request can ask again later whether the reader is still here,
  // instead of keeping the answer from its start.
  const isWanted = () => presence.isPresent;
  // Asks for one post more than a page holds. The caller's options are spread last, so reload is
  // added to the limit and the presence check without replacing them.
  const loadPage = (options: { reload?: boolean } = {}) =>
    requests.loadNextFeedPage(
      { type: "feed", uri: feedUri },
      { limit: FEED_PAGE_SIZE + 1, isWanted, ...options },
    );
  // Worked out at the moment of the click, so it uses the feed's own record once that has arrived.
  // Before that, the link is put together from the route, with the handle or DID just as it was
  // typed. The read is untracked because a click needs the value once and no subscription.
  const getPermalink = () => {
    const feedGenerator = untrack(() => derived.$feedGenerators.get(feedUri));
    return feedGenerator
      ? getPermalinkForFeed(feedGenerator)
      : `${getPermalinkOrigin()}/profile/${handleOrDid}/feed/${rkey}`;
  };

  function headerButtonsTemplate(): TemplateResult {
    // Preferences that have not arrived count as "not pinned", so the button then offers to pin.
    const isPinned = derived.$preferences.get()?.isFeedPinned(feedUri) ?? false;
    return html`<button
        type="button"
        class="icon-button header-more-button"
        aria-label="More options"
        aria-haspopup="menu"
        @click=${(event: Event) => openFeedMenu(event, getPermalink())}
      >...</button>
      <button
        type="button"
        class=${classnames("icon-button pin-button", { pinned: isPinned })}
        aria-label=${isPinned ? "Unpin feed" : "Pin feed"}
        @click=${() => interactionHandlers.feedInteractionHandler.handlePinFeed(feedUri, !isPinned)}
      >${pinIconTemplate({ filled: isPinned })}</button>`;
  }

  // Runs inside the page effect, so the signals read here decide when the posts are drawn again.
  // The feed and its generator come from separate requests, and either may still be absent while
  // the other is there.
  function contentTemplate(): TemplateResult {
    const feed = derived.$hydratedFeeds.get(feedUri);
    const feedGenerator = derived.$feedGenerators.get(feedUri);
    requests.statusStore.follow(`loadFeedGenerator-${feedUri}`);
    return postFeedTemplate({
      feed,
      feedGenerator,
      currentUser: derived.$currentUser.get(),
      currentUserDid: derived.$currentUserDid.get(),
      isAuthenticated,
      hiddenPostUris: derived.$showLessInteractions.get(feedUri).flatMap(({ item }) => item ?? []),
      postInteractionHandler: interactionHandlers.postInteractionHandler,
      // Wrapped so that whatever the caller passes cannot end up as the load options.
      onLoadMore: () => loadPage(),
      showEndMessage: true,
      failure: feedErrorTemplate(requests, feedUri, feedGenerator?.creator),
      pluginService,
    });
  }

  keepFeeds(root, dataLayer, dataLayer.dataStore.$feeds, () => [feedUri]);
  bindPageTitle(root, () => derived.$feedGenerators.get(feedUri)?.displayName);
  pageEffect(root, () => {
    const feedGenerator = derived.$feedGenerators.get(feedUri);
    render(
      html`<div id="feed-detail-view">
        ${headerTemplate({
          title: feedGenerator?.displayName,
          subtitle: feedGenerator ? formatHandle(feedGenerator.creator) : null,
          rightItemTemplate: headerButtonsTemplate,
        })}
        <main>${contentTemplate()}</main>
      </div>`,
      root,
    );
  });
  onPageShow(root, ({ action }) => {
    // Coming back to a restored page keeps the posts already there; a reload would replace the
    // list under the reader's place.
    if (action === "restore") return;
    // The two requests run side by side and each catches its own failure, so posts can appear
    // without the feed's details and the other way round.
    requests.loadFeedGenerator(feedUri).catch(logFailure);
    loadPage({ reload: true }).catch(logFailure);
  });
}
