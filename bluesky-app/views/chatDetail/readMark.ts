/*
 * Marks a conversation as read as soon as its messages are on the screen, and again for each later
 * message from somebody else. One computed signal finds the time of the newest such message; the
 * effect compares it with the time it saw last and with the stored unread count.
 */
import type { ChatNotificationService } from "../../chatNotificationService.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { pageEffect } from "../../router.ts";
import { Signal } from "../../signals.ts";

interface Options {
  convoId: string;
  dataLayer: DataLayer;
  chatNotificationService: ChatNotificationService | null;
}

/** Whatever is shown on the screen counts as read. */
export function bindReadMark(
  root: HTMLElement,
  { convoId, dataLayer: { derived, mutations }, chatNotificationService }: Options,
): void {
  const $latestMessageTimestamp = new Signal.Computed(() => {
    const currentUserDid = derived.$currentUserDid.get();
    const messages = derived.$hydratedConvoMessages.get(convoId)?.messages;
    if (!currentUserDid || !messages) return null;
    // The list is newest first, so the first match is the latest. An entry without a sender counts
    // as not the reader's own.
    const latest = messages.find(
      (message) => !("sender" in message) || message.sender.did !== currentUserDid,
    );
    return latest?.sentAt ?? null;
  });
  const $isLoaded = new Signal.Computed(
    () => derived.$currentUser.get() !== null && derived.$hydratedConvoMessages.get(convoId) !== null,
  );
  /** Null until the messages are there; 0 while nobody but the reader has written. */
  let readUpToMs: number | null = null;

  pageEffect(root, () => {
    const latest = $latestMessageTimestamp.get();
    const convo = derived.$convos.get(convoId);
    if (!convo || !$isLoaded.get()) return;
    const latestMs = latest ? Date.parse(latest) : 0;
    // On the first run `readUpToMs` is null and the unread count alone decides. Later, 09:05 after
    // 09:03 is news even at a count of 0.
    const isNews = readUpToMs !== null && latestMs > readUpToMs;
    // Noted before the return below, so the same message isn't news twice.
    readUpToMs = latestMs;
    const isUnread = convo.unreadCount > 0;
    if (!latest || (!isUnread && !isNews)) return;
    // Messages that come while the reader looks on are counted by the service only.
    mutations
      .markConvoAsRead(convoId, { alsoWhenRead: true })
      .catch((error: unknown) => console.warn("Error marking the conversation as read:", error));
    // At a count of 0 there are no notifications to clear.
    if (!isUnread) return;
    const isRequest = convo.status === "request";
    chatNotificationService?.markNotificationsAsReadForConvo(convoId, { isRequest });
  });
}
