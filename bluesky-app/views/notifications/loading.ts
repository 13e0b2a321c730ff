import { NOTIFICATIONS_PAGE_SIZE } from "../../config.ts";
import { ReactiveStore, Signal, untrack } from "../../signals.ts";
import type { ViewContext } from "../../viewContext.ts";
import { groupNotificationsByType, type NotificationGroup } from "./grouping.ts";

export type Tab = "all" | "mentions";

interface LoadedList {
  loaderId: "loadNotifications" | "loadMentionNotifications";
  $isReloading: Signal.State<boolean>;
  $groups: Signal.Computed<NotificationGroup[] | null>;
  $cursor: Signal.Computed<string | null>;
  load(options: { reload: boolean }): Promise<void>;
}

/** The lists of the two tabs. Whatever has come in the first one counts as seen. */
export class NotificationLists extends ReactiveStore {
  readonly #context: ViewContext;
  readonly $isReloadingNotifications = new Signal.State(false);
  readonly $isReloadingMentionNotifications = new Signal.State(false);
  readonly lists: Readonly<Record<Tab, LoadedList>>;

  constructor(context: ViewContext) {
    super("notificationsView");
    this.#context = context;
    const { derived, requests } = context.dataLayer;
    this.lists = {
      all: {
        loaderId: "loadNotifications",
        $isReloading: this.$isReloadingNotifications,
        $groups: new Signal.Computed(() => groupNotificationsByType(derived.$notifications.get())),
        $cursor: derived.$notificationCursor,
        load: async ({ reload }) => {
          await requests.loadNotifications({ reload, limit: NOTIFICATIONS_PAGE_SIZE });
          this.markAsRead({ reload });
        },
      },
      mentions: {
        loaderId: "loadMentionNotifications",
        $isReloading: this.$isReloadingMentionNotifications,
        $groups: new Signal.Computed(() => groupNotificationsByType(derived.$mentionNotifications.get())),
        $cursor: derived.$mentionNotificationCursor,
        load: ({ reload }) => requests.loadMentionNotifications({ reload, limit: NOTIFICATIONS_PAGE_SIZE }),
      },
    };
  }

  getStatus(tab: Tab) {
    return this.#context.dataLayer.requests.statusStore.$statuses.get(this.lists[tab].loaderId);
  }

  markAsRead({ reload }: { reload: boolean }): void {
    const { notificationService } = this.#context;
    const { hasFailed, hasNews } = untrack(() => ({
      hasFailed: Boolean(this.getStatus("all").error),
      hasNews: Boolean(notificationService?.$numNotifications.get()),
    }));
    // What has come since the first page is not in the list, and the reader has not seen it.
    if (hasFailed || (!reload && hasNews)) return;
    notificationService?.markNotificationsAsRead().catch(logFailure);
  }

  async reload(tab: Tab): Promise<void> {
    const { $isReloading, load } = this.lists[tab];
    $isReloading.set(true);
    try {
      await load({ reload: true });
    } finally {
      $isReloading.set(false);
    }
  }
}

export const logFailure = (error: unknown) => console.error("[notifications] could not load", error);
