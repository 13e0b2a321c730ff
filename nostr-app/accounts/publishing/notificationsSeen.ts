import type { OwnListUpdates, Publishing } from "../../providers/contexts/NostrContext.ts";
import type { EventSigner } from "../../services/client/signer.ts";
import { createSeenNotificationsAtDraftEvent } from "../../services/events/listDrafts.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import type { OwnListsService } from "../lists/ownLists.ts";
import { NsecSigner } from "../signers/NsecSigner.ts";

const SYNC_INTERVAL_SECONDS = 600;
/** Who leaves while notifications show has seen them until then: that mark comes a moment after the page is hidden. */
const HIDING_MS = 100;

export interface NotificationsSeenDeps {
  storage: Pick<LocalStorageService, "getDisableNotificationSync">;
  getCurrent: () => { account: AccountPointer | null; signer: EventSigner | null };
  setNotificationsSeen: OwnListsService["setNotificationsSeen"];
  publish: Publishing["publish"];
}

/** Marks notifications as seen, here and on the account's other devices. */
export function createNotificationsSeen({
  storage,
  getCurrent,
  setNotificationsSeen,
  publish,
}: NotificationsSeenDeps) {
  /** Seconds at which other devices were last told, by public key. */
  const lastNotificationSyncAt = new Map<string, number>();
  /** Seconds up to which an account has seen what other devices still call new. */
  const untold = new Map<string, number>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function tellLater(milliseconds: number): void {
    clearTimeout(timer);
    timer = setTimeout(tellOthers, milliseconds);
  }

  /**
   * Every ten minutes at most, and when the user leaves: the page may never come back. Only the account that has seen
   * them says so; what another one has seen waits until that is chosen again.
   */
  async function tellOthers(): Promise<void> {
    clearTimeout(timer);
    const { account, signer } = getCurrent();
    const pubkey = account?.pubkey ?? "";
    const created_at = untold.get(pubkey);
    if (created_at === undefined || storage.getDisableNotificationSync()) return;
    // Other signers may ask their user, who must be there.
    const isKeyHere = signer instanceof NsecSigner;
    if (document.hidden && !isKeyHere) return;
    if (!navigator.onLine) return tellLater(SYNC_INTERVAL_SECONDS * 1000);
    const now = Math.floor(Date.now() / 1000);
    // The clock may be set back meanwhile.
    const age = Math.abs(now - (lastNotificationSyncAt.get(pubkey) ?? 0));
    if (!document.hidden && age <= SYNC_INTERVAL_SECONDS) {
      return tellLater((SYNC_INTERVAL_SECONDS + 1 - age) * 1000);
    }
    untold.delete(pubkey);
    lastNotificationSyncAt.set(pubkey, now);
    // With the time of sending, what has come since would count as seen. Here they are seen either way.
    try {
      await publish({ ...createSeenNotificationsAtDraftEvent(), created_at });
    } catch {
      // A page that is being put away may lose its line. Who has refused to sign isn't asked again for the same mark.
      if (!isKeyHere || untold.has(pubkey)) return;
      untold.set(pubkey, created_at);
      tellLater(SYNC_INTERVAL_SECONDS * 1000);
    }
  }

  const updateNotificationsSeenAt: OwnListUpdates["updateNotificationsSeenAt"] = async (
    isPublishingSkipped = false,
  ) => {
    const { account, signer } = getCurrent();
    if (!account) return;
    const seenAt = setNotificationsSeen(account.pubkey);
    if (isPublishingSkipped && !(signer instanceof NsecSigner)) return;
    untold.set(account.pubkey, seenAt);
    if (!isPublishingSkipped || document.hidden) await tellOthers();
  };

  return {
    updateNotificationsSeenAt,

    /** Tells other devices, too, when the user leaves the page. Returns what ends that. */
    followVisibility(): () => void {
      const handleChange = () => tellLater(HIDING_MS);
      document.addEventListener("visibilitychange", handleChange);
      return () => {
        document.removeEventListener("visibilitychange", handleChange);
        clearTimeout(timer);
      };
    },
  };
}
