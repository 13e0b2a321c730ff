import type { NostrEvent } from "nostr-tools/core";
import { useTranslation } from "../contexts/TranslationContext.ts";

/** The translated copy of an event that is shown translated. */
export function useTranslatedEvent(eventId?: string): NostrEvent | null {
  const { translatedEventIdSet, getTranslatedEvent } = useTranslation();
  return eventId && translatedEventIdSet.has(eventId) ? getTranslatedEvent(eventId) : null;
}
