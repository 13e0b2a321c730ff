import { NOTIFICATIONS_PAGE_SIZE } from "../../core/config.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import { now } from "../../core/utils.ts";
import type { ViewContext } from "../../viewContext.ts";
import type { PagePresence } from "../shared/pagePresence.ts";
import { groupNotificationsByType, type NotificationGroup } from "./grouping.ts";

export type Tab = "all" | "mentions";

interface LoadedList {
  loaderId: "loadNotifications" | "loadMentionNotifications";
  $isReloading: Signal.State<boolean>;
  $groups: Signal.Computed<NotificationGroup[] | null>;
  $cursor: Signal.Computed<string | null>;
  load(options: { reload: boolean; keepsMarks?: boolean }): Promise<void>;
}

/** The lists of the two tabs. Whatever has come in the first one counts as seen. */
export class NotificationLists extends ReactiveStore {
  readonly #context: ViewContext;
  readonly #presence: PagePresence;
  /** When the first page was last asked for. */
  #askedAtMs = 0;
  readonly $isReloadingNotifications = new Signal.State(false);
  readonly $isReloadingMentionNotifications = new Signal.State(false);
  readonly lists: Readonly<Record<Tab, LoadedList>>;
  /** Whoever comes to a list that nobody has looked at yet wants to see what has come by then. */
  readonly #onSeen = () => void this.lists.all.load({ reload: true }).catch(logFailure);

  constructor(context: ViewContext, presence: PagePresence) {
    super("notificationsView");
    this.#context = context;
    this.#presence = presence;
    const { derived, requests } = context.dataLayer;
    this.lists = {
      all: {
        loaderId: "loadNotifications",
        $isReloading: this.$isReloadingNotifications,
        $groups: new Signal.Computed(() => groupNotificationsByType(derived.$notifications.get())),
        $cursor: derived.$notificationCursor,
        load: async ({ reload, keepsMarks = false }) => {
          if (reload) this.#askedAtMs = now();
          await requests.loadNotifications({ reload, keepsMarks, limit: NOTIFICATIONS_PAGE_SIZE });
          // Further pages tell nothing newer, and by now the reader may have seen more on another device.
          if (reload) this.markAsRead();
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

  markAsRead(): void {
    if (document.visibilityState !== "visible") {
      document.addEventListener("visibilitychange", this.#onSeen, { once: true });
      return;
    }
    const { notificationService, dataLayer } = this.#context;
    const { hasFailed, newest } = untrack(() => ({
      hasFailed: Boolean(this.getStatus("all").error),
      newest: dataLayer.derived.$notifications.get()?.[0],
    }));
    if (hasFailed || !this.#presence.isPresent) return;
    // The clocks can differ by a moment, and what is listed is seen.
    const seenAtMs = Math.max(this.#askedAtMs, Date.parse(newest?.indexedAt ?? "") || 0);
    notificationService?.markNotificationsAsRead(new Date(seenAtMs).toISOString()).catch(logFailure);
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
