import type { NostrEvent } from "nostr-tools/core";
import type { DmMessage } from "../../services/database/records.ts";

/** Whether this device has the key that the account has announced, or must get it from another one. */
export type KeyAgreement = "adopted" | "needs_sync";

interface DmNotices {
  /** Written on this device or received live. */
  newMessage: [message: DmMessage];
  newReaction: [reaction: DmMessage];
  /** One of this account that nobody tries to send any more. */
  reactionFailed: [reaction: DmMessage];
  /** Relays have refused a message as too large: only its writer can help. */
  messageTooLarge: [message: DmMessage, error: unknown];
  /** What is stored has changed: show it anew. */
  dataChanged: [];
  loadingChanged: [isLoading: boolean];
  sendingStatusChanged: [];
  /** Another device asks for the key. */
  syncRequest: [request: NostrEvent];
  syncRequestProcessed: [requestId: string];
  encryptionKeyChanged: [agreement: KeyAgreement];
}

type NoticeName = keyof DmNotices;

export type DmListeners = ReturnType<typeof createDmListeners>;

/** Reaches the engines of other tabs, which show the same stored messages. */
export type DmChannel = Pick<BroadcastChannel, "postMessage" | "addEventListener">;

/** Whom the engine tells what. Listeners are called at once, in the order in which they came. */
export function createDmListeners(channel?: DmChannel) {
  const sets: { [Name in NoticeName]: Set<(...notice: DmNotices[Name]) => void> } = {
    newMessage: new Set(),
    newReaction: new Set(),
    reactionFailed: new Set(),
    messageTooLarge: new Set(),
    dataChanged: new Set(),
    loadingChanged: new Set(),
    sendingStatusChanged: new Set(),
    syncRequest: new Set(),
    syncRequestProcessed: new Set(),
    encryptionKeyChanged: new Set(),
  };
  const on =
    <Name extends NoticeName>(name: Name) =>
    (listener: (...notice: DmNotices[Name]) => void) => {
      sets[name].add(listener);
      return () => void sets[name].delete(listener);
    };

  function tellHere<Name extends NoticeName>(name: Name, ...notice: DmNotices[Name]): void {
    for (const listener of [...sets[name]]) {
      try {
        listener(...notice);
      } catch (error) {
        // A screen's fault must not cost a message.
        console.error("[DM] a listener has failed:", error);
      }
    }
  }
  channel?.addEventListener("message", () => tellHere("dataChanged"));

  return {
    tell<Name extends NoticeName>(name: Name, ...notice: DmNotices[Name]): void {
      tellHere(name, ...notice);
      if (name === "dataChanged") channel?.postMessage(name);
    },
    forgetAll(): void {
      for (const set of Object.values(sets)) set.clear();
    },
    /** Each returns what ends the listening. */
    registrations: {
      onNewMessage: on("newMessage"),
      onNewReaction: on("newReaction"),
      onReactionFailed: on("reactionFailed"),
      onMessageTooLarge: on("messageTooLarge"),
      onDataChanged: on("dataChanged"),
      onLoadingChanged: on("loadingChanged"),
      onSendingStatusChanged: on("sendingStatusChanged"),
      onSyncRequest: on("syncRequest"),
      onSyncRequestProcessed: on("syncRequestProcessed"),
      onEncryptionKeyChanged: on("encryptionKeyChanged"),
    },
  };
}
