import type { NostrEvent } from "nostr-tools/core";
import { getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { isShortReaction } from "../../services/events/isShortReaction.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import "./ReactionNote.css";

function getReaction({ content, tags }: NostrEvent) {
  const custom = getEmojiInfosFromEmojiTags(tags).find(({ shortcode }) => `:${shortcode}:` === content);
  return custom ?? (content && isShortReaction(content) ? content : "+");
}

/** An emoji or two, large. */
export const ReactionNote = ({ event, className }: { event: NostrEvent; className?: string }) => (
  <div className={className}>
    <Emoji
      emoji={getReaction(event)}
      clickable
      classNames={{ img: "reaction-note-image", text: "reaction-note-text" }}
    />
  </div>
);
