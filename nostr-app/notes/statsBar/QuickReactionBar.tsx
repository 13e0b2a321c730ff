/*
 * Offers quick reactions to a note: a plain like, then emojis picked for this user, then a way to
 * more if the caller gives one. The picks are worked out once when the bar appears. A chosen emoji
 * is first stored as recent and then handed to the caller, which does the reacting.
 */
import { Ellipsis } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { recentEmojiStore } from "../../services/emoji/recentEmojiStore.ts";
import { type EmojiInfo, getEmojiKey } from "../../services/events/emojis.ts";
import { emojiService } from "../../services/singletons.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import "./QuickReactionBar.css";

export const defaultQuickReactions = ["👍", "❤️", "😂", "🥲", "👀", "🫡", "🫂"];

interface QuickReactionBarProps {
  onEmojiClick: (emoji: string | EmojiInfo) => void;
  /** Without it there is no button for more. */
  onMoreButtonClick?: (() => void) | undefined;
  maxSuggestions?: number;
}

/** Those that the user likes best come first. */
function getSuggestions(count: number): (string | EmojiInfo)[] {
  const emojis = [...emojiService.getRecentEmojis(count), ...defaultQuickReactions];
  // A Map keeps a key where it first came in, so a recent emoji that is also a default stays in
  // front. With 😂 as the one recent emoji and a count of 3 this gives 😂, 👍, ❤️.
  return [...new Map(emojis.map((emoji) => [getEmojiKey(emoji), emoji])).values()].slice(0, count);
}

/** A like and the emoji that the user is likely to choose. */
export function QuickReactionBar({
  onEmojiClick,
  onMoreButtonClick,
  maxSuggestions = 9,
}: QuickReactionBarProps) {
  const t = useMessages();
  // Held in state so that the buttons don't change places when a click alters the recent emojis.
  const [suggestions] = useState(() => getSuggestions(maxSuggestions));

  // The like button goes round this, so "+" doesn't get among the recent emojis.
  function handleClick(emoji: string | EmojiInfo) {
    recentEmojiStore.add(emoji);
    onEmojiClick(emoji);
  }
  return (
    <div className="quick-reactions">
      <button type="button" aria-label={t("Like")} onClick={() => onEmojiClick("+")}>
        <Emoji emoji="+" />
      </button>
      {suggestions.map((emoji) => (
        <button key={getEmojiKey(emoji)} type="button" onClick={() => handleClick(emoji)}>
          <Emoji emoji={emoji} />
        </button>
      ))}
      {onMoreButtonClick && (
        <button type="button" aria-label={t("Show more...")} onClick={onMoreButtonClick}>
          <Ellipsis aria-hidden />
        </button>
      )}
    </div>
  );
}
