/*
 * Shows the two notification tabs and decides when their lists are loaded and counted as seen. One
 * effect draws the screen from the signals of the active tab and both lists. Loads start from four
 * sides: the page being shown, a press on a tab or on the active navigation entry, a rising unread
 * count, and the end of the list. The loading of the first tab also does the marking, so this code
 * marks by itself only after a recovery.
 */
import { html, render } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import "../../ui/controls/tab-bar.ts";
import { scrollToTop } from "../../core/page/heldPlace.ts";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../../core/router.ts";
import { Signal, untrack } from "../../core/signals.ts";
import { getRelativeTimeBase } from "../../core/utils.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import type { ScreenCall, ViewContext } from "../../viewContext.ts";
import { composeButtonTemplate } from "../shared/composeButton.ts";
import { ignorePressesOnMovedRows } from "../shared/movedRows.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { onRecovery } from "../shared/recovery.ts";
import { notificationListTemplate, skeletonsTemplate } from "./list.ts";
import { logFailure, NotificationLists, type Tab } from "./loading.ts";

const TABS = [
  { value: "all", label: "All" },
  { value: "mentions", label: "Mentions" },
];
const ERROR_TEXT = "There was an error loading notifications.";
/** A reader who has gone further down than this finds the list as it was. */
const MAX_RELOAD_OFFSET_PX = 200;

/** What others did that concerns the reader; whatever is shown here counts as seen. */
export async function notificationsView({ root, layout, context }: ScreenCall): Promise<void> {
  await context.auth.requireAuth();
  const { dataLayer } = context;
  const $activeTab = new Signal.State<Tab>("all");
  const notifications = new NotificationLists(context, watchPresence(root));
  const { all, mentions } = notifications.lists;

  // Goes through reload(), which sets the flag that the header's spinner depends on. The quiet
  // loads below call load() directly and show no spinner.
  async function scrollAndReloadNotifications(): Promise<void> {
    scrollToTop();
    await notifications.reload(untrack(() => $activeTab.get()));
  }

  // keepsMarks is true for a reader who is looking at the list, so that what was unread a moment
  // ago still looks so.
  function loadNews({ keepsMarks }: { keepsMarks: boolean }): void {
    all.load({ reload: true, keepsMarks }).catch(logFailure);
    // Otherwise new mentions would count as read without ever having been on the screen.
    if (untrack(() => $activeTab.get()) === "mentions") mentions.load({ reload: true }).catch(logFailure);
  }

  async function handleTabClick(tab: Tab): Promise<void> {
    // A press on the tab that is already open goes to the top and loads again.
    if (tab === untrack(() => $activeTab.get())) {
      await scrollAndReloadNotifications();
      return;
    }
    $activeTab.set(tab);
    window.scrollTo({ top: 0, behavior: "instant" });
    // Only null means that mentions were never loaded. An empty list counts as loaded and is not
    // asked for again on each visit.
    if (tab === "mentions" && !untrack(() => dataLayer.derived.$mentionNotifications.get())) {
      await mentions.load({ reload: true });
    }
  }

  function draw(): void {
    const activeTab = $activeTab.get();
    const { $isReloading, $groups } = notifications.lists[activeTab];
    const isLoading = notifications.getStatus(activeTab).loading;
    // Both bodies stay in the document and one is hidden, so changing tabs doesn't build the rows
    // anew.
    render(
      html`<div id="notifications-view">
        ${headerTemplate({
          title: "Notifications",
          leftButton: "menu",
          onClickMenuButton: () => layout?.openSidebar(),
          showLoadingSpinner: $isReloading.get() && $groups.get() !== null && isLoading,
          bottomItemTemplate: () => html`<tab-bar
            full-width
            .tabs=${TABS}
            active-tab=${activeTab}
            @tab-click=${({ detail }: CustomEvent<Tab>) => handleTabClick(detail).catch(logFailure)}
          ></tab-bar>`,
        })}
        <main>
          <div ?hidden=${activeTab !== "all"}>${bodyTemplate("all", notifications, context)}</div>
          <div ?hidden=${activeTab !== "mentions"}>${bodyTemplate("mentions", notifications, context)}</div>
        </main>
        ${composeButtonTemplate(context)}
      </div>`,
      root,
    );
  }

  bindPageTitle(root, () => "Notifications");
  pageEffect(root, draw);
  ignorePressesOnMovedRows(root, ".notification, .notification-post");
  onPageShow(root, () => {
    // At 150 pixels the list is loaded and put to the top; at 500 it stays as the reader left it.
    if (window.scrollY > MAX_RELOAD_OFFSET_PX) return;
    window.scrollTo({ top: 0, behavior: "instant" });
    loadNews({ keepsMarks: false });
  });
  // After the showing: what came while the reader was elsewhere is asked for before it counts as seen.
  onRecovery(root, dataLayer.requests, "loadNotifications", async () => {
    // Further down, the newest notifications are out of sight and stay unread.
    if (scrollLocks.pageOffset === 0) notifications.markAsRead();
  });
  bindToPage<Event>(root, layout, "active-nav-click", (event) => {
    // The press on the entry of the open page has its own meaning here: top and reload, as with
    // the open tab.
    event.preventDefault();
    scrollAndReloadNotifications().catch(logFailure);
  });
  // What comes while the page is open. Its showing, just before, has asked for what was there.
  pageEffect(root, () => {
    // Reading the count ties this effect to it. The loading state is read untracked, or the end of
    // each load would run the effect again and could start another load.
    if (!context.notificationService?.$numNotifications.get()) return;
    const isLoading = untrack(() => notifications.getStatus("all").loading);
    if (!isLoading && scrollLocks.pageOffset <= MAX_RELOAD_OFFSET_PX) loadNews({ keepsMarks: true });
  });
}

/**
 * Gives the failure or skeletons while there is no list yet, and otherwise the list with any
 * failure at its end.
 */
function bodyTemplate(tab: Tab, notifications: NotificationLists, context: ViewContext): unknown {
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  const { postInteractionHandler, profileInteractionHandler } = interactionHandlers;
  const { $groups, $cursor, load, loaderId } = notifications.lists[tab];
  const { error, loading } = notifications.getStatus(tab);
  const failure = requestErrorTemplate(dataLayer.requests, loaderId, ERROR_TEXT);
  const groups = $groups.get();
  if (!groups) return failure ?? skeletonsTemplate();
  const cursor = $cursor.get();
  const currentUser = dataLayer.derived.$currentUser.get();
  const currentUserDid = dataLayer.derived.$currentUserDid.get();
  // These are compared one by one, and the list is drawn again only if one differs. The failure is
  // built anew each time, so its error stands for it; loading counts only after an error, when a
  // new attempt may change how the failure looks.
  const inputs = [groups, cursor, currentUser, error, error !== null && loading];
  // The time base is among the inputs so that ages such as "2d" are renewed though the list is the
  // same.
  return guard([...inputs, getRelativeTimeBase()], () =>
    notificationListTemplate(groups, {
      cursor,
      // Further pages are added without marking anything as read.
      onLoadMore: () => load({ reload: false }),
      failure,
      currentUser,
      currentUserDid,
      isAuthenticated,
      postInteractionHandler,
      profileInteractionHandler,
      pluginService,
      hydrateListed: dataLayer.derived.hydrateListed,
    }),
  );
}
