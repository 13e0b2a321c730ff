/*
 * Joins a message feed to the service's events and to React. One effect loads the feed and passes
 * it what arrives for this pair of participants; the other marks the conversation as active while
 * page and tab are both in view. The two meet in `markAsRead`, which does nothing unless the
 * conversation is the active one.
 */
import { useEffect, useState, useSyncExternalStore } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useTabVisible } from "../../providers/hooks/useTabVisible.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { toast } from "../../providers/toast.ts";
import { usePageActive } from "../../ui/navigation/PageActiveContext.ts";
import { getParticipantsKey } from "../engine/messageRecords.ts";
import { dmService } from "../services.ts";
import { createMessageFeed } from "./messageFeed.ts";

/** The messages of a conversation, kept up to date. `onArrival` hears of each new one that is on view. */
export function useMessageFeed(accountPubkey: string, peerPubkey: string, onArrival: () => void) {
  // Made once per mount with the first pubkeys, so another conversation needs a new mount.
  const [feed] = useState(() => createMessageFeed(dmService, accountPubkey, peerPubkey));
  const state = useSyncExternalStore(feed.listen, feed.get);
  const isPageActive = usePageActive();
  const isTabVisible = useTabVisible();
  const isActive = isPageActive && isTabVisible;

  useEffect(() => {
    const participants = getParticipantsKey(accountPubkey, peerPubkey);
    const markAsRead = () => {
      if (!dmService.isActiveConversation(accountPubkey, peerPubkey)) return;
      dmService
        .markConversationAsRead(accountPubkey, peerPubkey)
        .catch((error: unknown) => console.error("[DM] a conversation could not be marked as read:", error));
    };
    // Marking as read tells of changed data only if something was unread, so the refresh that
    // follows finds a count of 0 and the circle ends.
    const refresh = () => feed.refresh().then(markAsRead);
    void refresh();
    const endings = [
      dmService.onDataChanged(refresh),
      dmService.onNewMessage((message) => {
        if (message.participantsKey !== participants) return;
        // `onArrival` is a dependency of this effect: a new function on each render would
        // subscribe and refresh each time.
        if (feed.receive(message)) onArrival();
        markAsRead();
      }),
      dmService.onNewReaction((reaction) => {
        if (reaction.participantsKey === participants) feed.receiveReaction(reaction);
      }),
      dmService.onReactionFailed((reaction) => {
        if (reaction.participantsKey !== participants) return;
        feed.takeBackReaction(reaction);
        toast.error(lookupMessage("Failed to send message"));
      }),
      dmService.onMessageTooLarge((message, error) => {
        if (message.participantsKey !== participants) return;
        showFailure(lookupMessage("Failed to send message"), error);
      }),
    ];
    return () => {
      for (const end of endings) end();
    };
  }, [feed, accountPubkey, peerPubkey, onArrival]);

  useEffect(() => {
    if (!isActive) return;
    // Comes before the marking, so that messages arriving meanwhile aren't counted as unread.
    dmService.setActiveConversation(accountPubkey, peerPubkey);
    dmService
      .markConversationAsRead(accountPubkey, peerPubkey)
      .catch((error: unknown) => console.error("[DM] a conversation could not be marked as read:", error));
    // Clears only its own conversation, so a late cleanup leaves one that was opened since active.
    return () => dmService.clearActiveConversation(accountPubkey, peerPubkey);
  }, [isActive, accountPubkey, peerPubkey]);

  return { feed, state };
}
