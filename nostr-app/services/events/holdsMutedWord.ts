import type { NostrEvent } from "nostr-tools/core";
import { includesTyped } from "../util/typedText.ts";

/** Whether a text holds one of the words that the user has muted. */
export const holdsMutedWord = ({ content }: Pick<NostrEvent, "content">, mutedWords: string[]): boolean =>
  mutedWords.length > 0 && includesTyped(content, mutedWords);
