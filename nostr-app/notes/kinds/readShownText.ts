/*
 * Turns an event into the text a reader can select on the page. Link targets take the place of
 * their labels first, except in long articles, then the event's own emoji codes are taken out.
 * Last, the text is cut at mentions, whose profiles are fetched side by side, and the pieces are
 * joined in their old order.
 */
import type { NostrEvent } from "nostr-tools/core";
import { LongFormArticle } from "nostr-tools/kinds";
import { EMOJI_SHORT_CODE_REGEX } from "../../services/constants/patterns.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { clientService } from "../../services/singletons.ts";
import { findLinks } from "../markdown/findLinks.ts";
import { getNodeCode } from "../tokens/contentNode.ts";
import { cutText } from "../tokens/parseContent.ts";
import { bareMentionParser, mentionParser } from "../tokens/parsers.ts";

/** Pictures are in no selection. */
function dropEmojis(text: string, emojis: EmojiInfo[] = []): string {
  const codes = new Set(emojis.map(({ shortcode }) => `:${shortcode}:`));
  return text.replace(EMOJI_SHORT_CODE_REGEX, (code) => (codes.has(code) ? "" : code));
}

/** Short notes show where a link leads, in place of its label. */
function writeAddresses(text: string): string {
  const parts: string[] = [];
  let from = 0;
  for (const { start, end, label } of findLinks(text, "[")) {
    // For "[a](b)" start is 0 and end is 6, so the slice from 4 to 5 keeps "b" alone.
    parts.push(text.slice(from, start), text.slice(start + label.length + "[](".length, end - 1));
    from = end;
  }
  return parts.join("") + text.slice(from);
}

/** What somebody can select in an event's text: names stand there in place of people's codes. */
export async function readShownText({ kind, content, tags }: NostrEvent): Promise<string> {
  const written = kind === LongFormArticle ? content : writeAddresses(content);
  const text = dropEmojis(written, getEmojiInfosFromEmojiTags(tags));
  const pieces = await Promise.all(
    cutText(text, [mentionParser, bareMentionParser]).map(async ({ type, data }) => {
      if (type !== "mention") return data;
      const profile = await clientService.fetchProfile(getNodeCode(data));
      // A name can hold emoji codes that the profile defines, not the event. Without a profile the
      // code stays as written.
      return profile ? dropEmojis(profile.username, profile.emojis) : data;
    }),
  );
  return pieces.join("");
}
