import { Heart } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { isShortReaction } from "../../services/events/isShortReaction.ts";
import { Image } from "../../ui/images/Image.tsx";
import type { EventPreviewProps } from "./kindPreviews.tsx";

export function ReactionPreview({ event, className }: EventPreviewProps) {
  const t = useMessages();
  return (
    <span className={className}>
      [{t("Reaction")}] <ReactionSign event={event} />
    </span>
  );
}

function ReactionSign({ event: { content, tags, pubkey } }: EventPreviewProps) {
  const heart = <Heart className="preview-like" aria-label="+" />;
  const emoji = getEmojiInfosFromEmojiTags(tags).find(({ shortcode }) => `:${shortcode}:` === content);
  if (emoji)
    return (
      <Image
        image={{ url: emoji.url, pubkey }}
        alt={emoji.shortcode}
        className="preview-emoji"
        classNames={{ wrapper: "preview-emoji-box" }}
        errorPlaceholder={heart}
      />
    );
  return !content || content === "+" || !isShortReaction(content) ? heart : content;
}
