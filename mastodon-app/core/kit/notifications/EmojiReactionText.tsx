import type { ComponentChildren } from "preact";
import { RichText } from "../../i18n/RichText.tsx";
import { CustomEmoji } from "../people/CustomEmoji.tsx";

export interface EmojiReactionTextProps {
  /** The name of the account, drawn already */
  account: ComponentChildren;
  /** The emoji itself, or its shortcode */
  emoji: string;
  emojiURL?: string | { url?: string | null; staticUrl?: string | null } | null;
}

export function EmojiReactionText({ account, emoji, emojiURL }: EmojiReactionTextProps) {
  const { url, staticUrl } =
    typeof emojiURL === "string" ? { url: emojiURL, staticUrl: null } : (emojiURL ?? {});
  return (
    <RichText
      text="{account} reacted to your post with {emojiObject}"
      values={{
        account,
        emojiObject: url ? <CustomEmoji url={url} staticUrl={staticUrl} alt={emoji} /> : emoji,
      }}
    />
  );
}
