import type { NostrEvent } from "nostr-tools/core";
import { ShortTextNote } from "nostr-tools/kinds";
import type { PostDraft, WrittenDraft } from "../../services/database/records.ts";
import { extractEmojiTags } from "../../services/events/contentTags.ts";
import { emojiService } from "../../services/singletons.ts";

/** For a draft that was stored in a hurry: its text alone. */
export function buildDraftPreviewEvent(draft: WrittenDraft): NostrEvent | undefined {
  const { id, pubkey, updatedAt, text, customEmojis, imetaTags } = draft;
  if (!text.trim()) return undefined;
  for (const emoji of Object.values(customEmojis)) emojiService.registerExternalEmoji(emoji);
  const { content, emojiTags } = extractEmojiTags(text);
  return {
    id,
    pubkey,
    created_at: Math.floor(updatedAt / 1000),
    kind: ShortTextNote,
    tags: [...emojiTags, ...Object.values(imetaTags)],
    content,
    sig: "",
  };
}

/** The post as it would be read, if there is anything to read yet. */
export const getDraftDisplayEvent = (entry: PostDraft): NostrEvent | undefined =>
  entry.status === "draft" ? (entry.previewEvent ?? buildDraftPreviewEvent(entry)) : entry.signedEvent;

export const getDraftParentEvent = ({ parentEvent }: PostDraft): NostrEvent | undefined => parentEvent;
