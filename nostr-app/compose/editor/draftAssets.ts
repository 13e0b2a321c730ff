import { EMOJI_SHORT_CODE_REGEX, URL_REGEX } from "../../services/constants/patterns.ts";
import type { WrittenDraft } from "../../services/database/records.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { emojiService, mediaUploadService } from "../../services/singletons.ts";

function collect<T>(keys: Iterable<string>, find: (key: string) => T | undefined): Record<string, T> {
  const found = Array.from(new Set(keys), (key) => [key, find(key)] as const);
  return Object.fromEntries(found.flatMap(([key, value]) => (value === undefined ? [] : [[key, value]])));
}

/** What is known of the files that a text links to. */
export const collectImetaTags = (text: string): Record<string, string[]> =>
  collect(text.match(URL_REGEX) ?? [], mediaUploadService.getImetaTagByUrl);

/** The public keys under which the files of a text were uploaded. */
export const collectUploaders = (text: string): Record<string, string> =>
  collect(text.match(URL_REGEX) ?? [], mediaUploadService.getUploader);

/** The custom emoji of a text, by the ids that stand for them. */
export const collectCustomEmojis = (text: string): Record<string, EmojiInfo> =>
  collect(
    Array.from(text.match(EMOJI_SHORT_CODE_REGEX) ?? [], (code) => code.slice(1, -1)),
    emojiService.getEmojiById,
  );

/** Makes the files and emoji of a stored draft known again. */
export function registerDraftAssets({ imetaTags, uploaders, customEmojis }: WrittenDraft): void {
  for (const [url, tag] of Object.entries(imetaTags)) {
    if (mediaUploadService.getImetaTagByUrl(url)) continue;
    mediaUploadService.registerImetaTag(url, tag, uploaders?.[url]);
  }
  for (const emoji of Object.values(customEmojis)) emojiService.registerExternalEmoji(emoji);
}
