import type { NostrEvent } from "nostr-tools/core";
import { EMOJI_SHORT_CODE_REGEX } from "../../services/constants/patterns.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { clientService } from "../../services/singletons.ts";
import { getNodeCode } from "../tokens/contentNode.ts";
import { cutText } from "../tokens/parseContent.ts";
import { bareMentionParser, mentionParser } from "../tokens/parsers.ts";

/** Pictures are in no selection. */
function dropEmojis(text: string, emojis: EmojiInfo[] = []): string {
  const codes = new Set(emojis.map(({ shortcode }) => `:${shortcode}:`));
  return text.replace(EMOJI_SHORT_CODE_REGEX, (code) => (codes.has(code) ? "" : code));
}

/** What somebody can select in an event's text: names stand there in place of people's codes. */
export async function readShownText({
  content,
  tags,
}: Pick<NostrEvent, "content" | "tags">): Promise<string> {
  const text = dropEmojis(content, getEmojiInfosFromEmojiTags(tags));
  const pieces = await Promise.all(
    cutText(text, [mentionParser, bareMentionParser]).map(async ({ type, data }) => {
      if (type !== "mention") return data;
      const profile = await clientService.fetchProfile(getNodeCode(data));
      return profile ? dropEmojis(profile.username, profile.emojis) : data;
    }),
  );
  return pieces.join("");
}
