import { EMOJI_SHORT_CODE_REGEX } from "../../services/constants/patterns.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { Emoji } from "./Emoji.tsx";

interface EmojifiedTextProps {
  text: string;
  emojis?: readonly EmojiInfo[] | undefined;
  className?: string | undefined;
  emojiClassName?: string | undefined;
  /** The element around it runs in the text's own direction already, and cuts it off at the right end. */
  isDirected?: boolean;
}

/** A line of text, such as a name, in which custom emoji are pictures. */
export function EmojifiedText(props: EmojifiedTextProps) {
  const { text, emojis = [], className, emojiClassName, isDirected = false } = props;
  return (
    <span className={className} dir={isDirected ? undefined : "auto"}>
      {emojis.length > 0 ? replaceCodes(text, emojis, emojiClassName) : text}
    </span>
  );
}

function replaceCodes(text: string, emojis: readonly EmojiInfo[], emojiClassName?: string) {
  const pieces = [];
  let end = 0;
  for (const { 0: code, index } of text.matchAll(EMOJI_SHORT_CODE_REGEX)) {
    const emoji = emojis.findLast(({ shortcode }) => `:${shortcode}:` === code);
    if (!emoji) continue;
    pieces.push(text.slice(end, index));
    pieces.push(
      <Emoji key={index} emoji={emoji} classNames={emojiClassName ? { img: emojiClassName } : {}} />,
    );
    end = index + code.length;
  }
  return [...pieces, text.slice(end)];
}
