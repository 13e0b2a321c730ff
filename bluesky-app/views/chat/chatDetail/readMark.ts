import { getConvoPreviewText } from "../../../core/dataHelpers.ts";
import { announce } from "../../../core/page/announce.ts";
import { pageEffect } from "../../../core/router.ts";
import { Signal, untrack } from "../../../core/signals.ts";
import { now } from "../../../core/utils.ts";
import type { ConvoView } from "../../../core/wire.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import type { ChatNotificationService } from "../../../notifications/chatNotificationService.ts";

interface Options {
  convoId: string;
  dataLayer: DataLayer;
  chatNotificationService: ChatNotificationService | null;
}

/** Whatever is shown on the screen counts as read; what comes meanwhile is also said aloud. */
export function bindReadMark(
  root: HTMLElement,
  { convoId, dataLayer: { derived, mutations }, chatNotificationService }: Options,
): void {
  /** Newest first. */
  function getReceivedMessages() {
    const currentUserDid = derived.$currentUserDid.get();
    const messages = currentUserDid && derived.$hydratedConvoMessages.get(convoId)?.messages;
    return (messages || []).filter(
      (message) => !("sender" in message) || message.sender.did !== currentUserDid,
    );
  }
  function announceMessagesSince(timeMs: number, convo: ConvoView): void {
    const context = {
      currentUser: derived.$currentUser.get(),
      convo,
      profiles: derived.$convoProfiles.get(convoId),
    };
    const news = getReceivedMessages().filter(({ sentAt }) => Date.parse(sentAt) > timeMs);
    announce(
      news
        .map((message) => getConvoPreviewText(message, context))
        .reverse()
        .join("\n"),
    );
  }
  const $latestMessageTimestamp = new Signal.Computed(() => getReceivedMessages()[0]?.sentAt ?? null);
  const $isLoaded = new Signal.Computed(
    () => derived.$currentUser.get() !== null && derived.$hydratedConvoMessages.get(convoId) !== null,
  );
  /** Null until the messages are there; 0 while nobody but the reader has written. */
  let readUpToMs: number | null = null;
  const openedAtMs = now();

  pageEffect(root, () => {
    const latest = $latestMessageTimestamp.get();
    const convo = derived.$convos.get(convoId);
    if (!convo || !$isLoaded.get()) return;
    const latestMs = latest ? Date.parse(latest) : 0;
    // In a browser tab in the background more can come before anything is drawn.
    const knownUpToMs = readUpToMs ?? Math.min(latestMs, openedAtMs);
    const isNews = latestMs > knownUpToMs;
    readUpToMs = latestMs;
    if (isNews) untrack(() => announceMessagesSince(knownUpToMs, convo));
    const isUnread = convo.unreadCount > 0;
    if (!latest || (!isUnread && !isNews)) return;
    // Messages that come while the reader looks on are counted by the service only.
    mutations
      .markConvoAsRead(convoId, { alsoWhenRead: true })
      .then(() => !isUnread && chatNotificationService?.recount())
      .catch((error: unknown) => console.warn("Error marking the conversation as read:", error));
    if (!isUnread) return;
    const isRequest = convo.status === "request";
    chatNotificationService?.markNotificationsAsReadForConvo(convoId, { isRequest });
  });
}
