import type { NostrEvent } from "nostr-tools/core";

/** Whether a text holds one of the words that the user has muted, all in small letters. */
export function holdsMutedWord({ content }: Pick<NostrEvent, "content">, mutedWords: string[]): boolean {
  if (mutedWords.length === 0) return false;
  const text = content.toLowerCase();
  return mutedWords.some((word) => text.includes(word));
}
