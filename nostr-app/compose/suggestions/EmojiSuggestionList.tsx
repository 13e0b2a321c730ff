import { useMessages } from "../../providers/hooks/useMessages.ts";
import { recentEmojiStore } from "../../services/emoji/recentEmojiStore.ts";
import { type EmojiInfo, getEmojiKey } from "../../services/events/emojis.ts";
import { emojiService } from "../../services/singletons.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { SuggestionList } from "./SuggestionList.tsx";
import type { SuggestedItems } from "./suggestionPopup.ts";

export interface EmojiNodeAttributes {
  /** The emoji's id. */
  name: string;
}

/** Less than that, such as the "D" of a smiley, or nothing behind the colon of a sentence, can be meant as it stands. */
const BEGINNING_OF_NAME = /[\p{L}\p{N}]{2}/u;

export function EmojiSuggestionList(props: SuggestedItems<EmojiInfo, EmojiNodeAttributes>) {
  const { ref, items, query, command } = props;
  const t = useMessages();
  function handlePick(emoji: EmojiInfo) {
    recentEmojiStore.add(emoji);
    command({ name: emojiService.getEmojiId(emoji) });
  }
  return (
    <SuggestionList
      ref={ref}
      label={t("Emoji")}
      items={items}
      isFirstUnmarked={!BEGINNING_OF_NAME.test(query)}
      getKey={getEmojiKey}
      onPick={handlePick}
    >
      {(emoji) => (
        <>
          <Emoji emoji={emoji} classNames={{ img: "suggestion-emoji" }} />
          <span className="suggestion-shortcode" dir="auto">
            :{emoji.shortcode}:
          </span>
        </>
      )}
    </SuggestionList>
  );
}
