/*
 * Shows a reaction with the reaction itself as the icon, in place of the sign for the type. The
 * event reacted to is fetched by the id that getReactedId finds, and the row needs both that event
 * and something to draw.
 */
import { Heart } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import type { ReactNode } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { isShortReaction } from "../../../services/events/isShortReaction.ts";
import { Image } from "../../../ui/images/Image.tsx";
import { findOwnEmoji, getReactedId } from "../service/notificationReaders.ts";
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";

/** The reaction itself; null for what is none. */
function drawReaction(event: NostrEvent): ReactNode {
  const { content, pubkey } = event;
  const heart = <Heart className="notification-emoji-heart" aria-label="+" />;
  // Empty content and a plain "+" both mean a like, so they share the heart.
  if (!content || content === "+") return heart;
  // This has to come before the check for short text, or a custom emoji would appear as its code
  // or not at all.
  const emoji = findOwnEmoji(event);
  if (emoji)
    return (
      <Image
        image={{ url: emoji.url, pubkey }}
        alt={content}
        className="notification-emoji"
        classNames={{ wrapper: "notification-emoji" }}
        errorPlaceholder={heart}
      />
    );
  // Text that is no short reaction gives null, which makes the whole row disappear.
  return isShortReaction(content) ? content : null;
}

export function ReactionNotification({ notification, isNew }: NotificationProps) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { event: target } = useFetchEvent(getReactedId(notification, pubkey));
  const reaction = drawReaction(notification);
  if (!target || !reaction) return null;
  return (
    <NotificationRow
      icon={reaction}
      notification={notification}
      description={t(target.pubkey === pubkey ? "reacted to your note" : "reacted to")}
      targetEvent={target}
      isNew={isNew}
    />
  );
}
