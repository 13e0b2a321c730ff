import type { OwnListUpdates, Publishing } from "../../providers/contexts/NostrContext.ts";
import { createSeenNotificationsAtDraftEvent } from "../../services/events/listDrafts.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import type { OwnListsService } from "../lists/ownLists.ts";

const SYNC_INTERVAL_SECONDS = 600;

/** Seconds at which other devices were last told, by public key. */
const lastNotificationSyncAt = new Map<string, number>();

export interface NotificationsSeenDeps {
  storage: Pick<LocalStorageService, "getDisableNotificationSync">;
  getAccount: () => AccountPointer | null;
  setNotificationsSeen: OwnListsService["setNotificationsSeen"];
  publish: Publishing["publish"];
}

export function createNotificationsSeen({
  storage,
  getAccount,
  setNotificationsSeen,
  publish,
}: NotificationsSeenDeps): Pick<OwnListUpdates, "updateNotificationsSeenAt"> {
  return {
    async updateNotificationsSeenAt(isPublishingSkipped = false) {
      const pubkey = getAccount()?.pubkey;
      if (!pubkey) return;
      const now = setNotificationsSeen(pubkey);
      if (isPublishingSkipped || storage.getDisableNotificationSync()) return;
      const last = lastNotificationSyncAt.get(pubkey);
      if (last !== undefined && now - last <= SYNC_INTERVAL_SECONDS) return;
      lastNotificationSyncAt.set(pubkey, now);
      // Here they are seen either way.
      await publish(createSeenNotificationsAtDraftEvent()).catch(() => {});
    },
  };
}
