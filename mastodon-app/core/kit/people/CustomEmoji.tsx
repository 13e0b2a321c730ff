import { EMOJI_CLASS, REDUCED_MOTION } from "../../content/customEmoji.ts";
import "./CustomEmoji.css";

export interface CustomEmojiProps {
  url: string;
  staticUrl?: string | null;
  alt?: string;
}

export function CustomEmoji({ url, staticUrl, alt = "" }: CustomEmojiProps) {
  return (
    <picture>
      {staticUrl && <source srcset={staticUrl} media={REDUCED_MOTION} />}
      <img
        class={EMOJI_CLASS}
        alt={alt}
        width="16"
        height="16"
        loading="lazy"
        decoding="async"
        fetchPriority="low"
        src={url}
      />
    </picture>
  );
}
