import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import "../components/infinite-scroll-container.ts";
import "../components/tab-bar.ts";
import { NOTIFICATIONS_PAGE_SIZE } from "../config.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../router.ts";
import { ReactiveStore, Signal, untrack } from "../signals.ts";
import { drawEach } from "../templates/drawEach.ts";
import { drawWhenChanged } from "../templates/drawWhenChanged.ts";
import { floatingComposeButtonTemplate } from "../templates/floatingComposeButton.ts";
import { headerTemplate } from "../templates/header.ts";
import { requestErrorTemplate } from "../templates/loadError.ts";
import { loadMoreHandler } from "../templates/paging.ts";
import { postSkeletonTemplate } from "../templates/postFeed.ts";
import { getScrollBehavior } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";
import { groupNotificationsByType, type NotificationGroup } from "./notifications/grouping.ts";
import { notificationTemplate, type RowOptions } from "./notifications/rows.ts";
import { onRecovery } from "./shared/recovery.ts";

type Tab = "all" | "mentions";

const TABS = [
  { value: "all", label: "All" },
  { value: "mentions", label: "Mentions" },
];
const SKELETON_COUNT = 10;
/** A reader who has gone further down than this finds the list as it was. */
const MAX_RELOAD_OFFSET_PX = 200;

class NotificationsState extends ReactiveStore {
  $activeTab = new Signal.State<Tab>("all");
  $isReloadingNotifications = new Signal.State(false);
  $isReloadingMentionNotifications = new Signal.State(false);
}

const skeletonsTemplate = () => Array.from({ length: SKELETON_COUNT }, postSkeletonTemplate);
const ERROR_TEXT = "There was an error loading notifications.";

/** By its oldest member: a row stays the same one while more people join it. */
const getKey = ({ type, notifications }: NotificationGroup) => `${type} ${notifications.at(-1)?.uri}`;

/** What a row shows; the notifications themselves are new objects whenever anything around them changes. */
function getShown({ type, notifications }: NotificationGroup): unknown[] {
  const [{ isRead, subject, reasonSubject, post, parentPost }] = notifications;
  const authors = notifications.map(({ author }) => author);
  return [type, isRead, subject, reasonSubject, post, parentPost, ...authors];
}

interface ListOptions extends RowOptions {
  cursor: string | null;
  onLoadMore: () => Promise<unknown>;
  failure: unknown;
}

function listTemplate(
  groups: readonly NotificationGroup[],
  { cursor, onLoadMore, failure, ...row }: ListOptions,
): TemplateResult {
  if (groups.length === 0 && !cursor) {
    return html`${failure ?? html`<div class="empty-state">No notifications yet!</div>`}`;
  }
  const rows = drawEach(groups, (group) => ({
    key: getKey(group),
    content: drawWhenChanged(group, [...getShown(group), row.currentUser], () =>
      notificationTemplate(group, row),
    ),
  }));
  const end = cursor ? skeletonsTemplate() : html`<div class="feed-end-message">No more notifications</div>`;
  return html`<infinite-scroll-container
      page=${cursor ?? nothing}
      ?disabled=${!cursor}
      @load-more=${loadMoreHandler(cursor, onLoadMore)}
    >
      ${repeat(
        rows,
        ({ key }) => key,
        ({ content }) => html`${content}`,
      )}
      ${failure ?? end}
    </infinite-scroll-container>`;
}

/** What others did that concerns the reader; whatever is shown here counts as seen. */
export async function notificationsView({ root, layout, context }: ScreenCall): Promise<void> {
  await context.auth.requireAuth();
  const { dataLayer, notificationService, postComposerService, isAuthenticated, pluginService } = context;
  const { postInteractionHandler, profileInteractionHandler } = context.interactionHandlers;
  const { derived, requests } = dataLayer;
  const state = new NotificationsState("notificationsView");

  interface Loaded {
    loaderId: "loadNotifications" | "loadMentionNotifications";
    $isReloading: Signal.State<boolean>;
    $groups: Signal.Computed<NotificationGroup[] | null>;
    $cursor: Signal.Computed<string | null>;
    load(options: { reload: boolean }): Promise<void>;
  }
  const lists: Record<Tab, Loaded> = {
    all: {
      loaderId: "loadNotifications",
      $isReloading: state.$isReloadingNotifications,
      $groups: new Signal.Computed(() => groupNotificationsByType(derived.$notifications.get())),
      $cursor: derived.$notificationCursor,
      load: loadNotifications,
    },
    mentions: {
      loaderId: "loadMentionNotifications",
      $isReloading: state.$isReloadingMentionNotifications,
      $groups: new Signal.Computed(() => groupNotificationsByType(derived.$mentionNotifications.get())),
      $cursor: derived.$mentionNotificationCursor,
      load: ({ reload }) => requests.loadMentionNotifications({ reload, limit: NOTIFICATIONS_PAGE_SIZE }),
    },
  };
  const getStatus = (tab: Tab) => requests.statusStore.$statuses.get(lists[tab].loaderId);
  const logFailure = (error: unknown) => console.error("[notifications] could not load", error);

  async function loadNotifications({ reload }: { reload: boolean }): Promise<void> {
    await requests.loadNotifications({ reload, limit: NOTIFICATIONS_PAGE_SIZE });
    markAsRead({ reload });
  }

  function markAsRead({ reload }: { reload: boolean }): void {
    const { hasFailed, hasNews } = untrack(() => ({
      hasFailed: Boolean(getStatus("all").error),
      hasNews: Boolean(notificationService?.$numNotifications.get()),
    }));
    // What has come since the first page is not in the list, and the reader has not seen it.
    if (hasFailed || (!reload && hasNews)) return;
    notificationService?.markNotificationsAsRead().catch(logFailure);
  }

  async function scrollAndReloadNotifications(): Promise<void> {
    if (window.scrollY > 0) window.scrollTo({ top: 0, behavior: getScrollBehavior() });
    const { $isReloading, load } = lists[untrack(() => state.$activeTab.get())];
    $isReloading.set(true);
    try {
      await load({ reload: true });
    } finally {
      $isReloading.set(false);
    }
  }

  async function handleTabClick(tab: Tab): Promise<void> {
    if (tab === untrack(() => state.$activeTab.get())) {
      await scrollAndReloadNotifications();
      return;
    }
    state.$activeTab.set(tab);
    window.scrollTo({ top: 0, behavior: "instant" });
    if (tab === "mentions" && !untrack(() => derived.$mentionNotifications.get())) {
      await lists.mentions.load({ reload: true });
    }
  }

  function bodyTemplate(tab: Tab): unknown {
    const { $groups, $cursor, load, loaderId } = lists[tab];
    const { error, loading } = getStatus(tab);
    const failure = requestErrorTemplate(requests, loaderId, ERROR_TEXT);
    const groups = $groups.get();
    if (!groups && failure) return failure;
    if (!groups) return tab === "all" || state.$activeTab.get() === tab ? skeletonsTemplate() : nothing;
    const cursor = $cursor.get();
    const currentUser = derived.$currentUser.get();
    return guard([groups, cursor, currentUser, error, error !== null && loading], () =>
      listTemplate(groups, {
        cursor,
        onLoadMore: () => load({ reload: false }),
        failure,
        currentUser,
        isAuthenticated,
        postInteractionHandler,
        profileInteractionHandler,
        pluginService,
      }),
    );
  }

  function draw(): void {
    const activeTab = state.$activeTab.get();
    const { $isReloading, $groups } = lists[activeTab];
    const currentUser = derived.$currentUser.get();
    render(
      html`<div id="notifications-view">
        ${headerTemplate({
          title: "Notifications",
          leftButton: "menu",
          onClickMenuButton: () => layout?.openSidebar(),
          showLoadingSpinner: $isReloading.get() && $groups.get() !== null && getStatus(activeTab).loading,
          bottomItemTemplate: () => html`<tab-bar
            full-width
            .tabs=${TABS}
            active-tab=${activeTab}
            @tab-click=${({ detail }: CustomEvent<Tab>) => handleTabClick(detail).catch(logFailure)}
          ></tab-bar>`,
        })}
        <main>
          <div ?hidden=${activeTab !== "all"}>${bodyTemplate("all")}</div>
          <div ?hidden=${activeTab !== "mentions"}>${bodyTemplate("mentions")}</div>
        </main>
        ${
          currentUser
            ? floatingComposeButtonTemplate({
                onClick: () => void postComposerService?.composePost({ currentUser }),
              })
            : nothing
        }
      </div>`,
      root,
    );
  }

  bindPageTitle(root, () => "Notifications");
  pageEffect(root, draw);
  onRecovery(root, requests, "loadNotifications", async () => markAsRead({ reload: window.scrollY === 0 }));
  bindToPage<Event>(root, layout, "active-nav-click", (event) => {
    event.preventDefault();
    scrollAndReloadNotifications().catch(logFailure);
  });
  onPageShow(root, () => {
    if (window.scrollY > MAX_RELOAD_OFFSET_PX) return;
    window.scrollTo({ top: 0, behavior: "instant" });
    lists.all.load({ reload: true }).catch(logFailure);
    // Otherwise new mentions would count as read without ever having been on the screen.
    if (untrack(() => state.$activeTab.get()) === "mentions") {
      lists.mentions.load({ reload: true }).catch(logFailure);
    }
  });
}
