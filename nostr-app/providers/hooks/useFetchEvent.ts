import type { NostrEvent } from "nostr-tools/core";
import { NoAnswerError } from "../../services/client/lookups/lookUp.ts";
import { isFalseZapReceipt } from "../../services/events/isFalseZapReceipt.ts";
import { clientService, threadService } from "../../services/singletons.ts";
import { useDeletedEvent } from "../contexts/DeletedEventContext.ts";
import { useLookup } from "./useLookup.ts";

const NO_ID_ERROR = new Error("No id provided");

async function fetchEvent(id: string): Promise<NostrEvent | undefined> {
  try {
    return await clientService.fetchEvent(id);
  } catch (error) {
    console.error("Error fetching event in useFetchEvent:", id, error);
    throw error;
  }
}

/**
 * One event by id, code or coordinate. A missing one is no error, unless no relay has answered: then it is `isSilent`, and
 * nobody may say that there is none.
 */
export function useFetchEvent(eventId?: string) {
  const { isEventDeleted } = useDeletedEvent();
  const { isFetching, error, value } = useLookup(eventId || undefined, async (id) => {
    const event = await fetchEvent(id);
    if (!event && !clientService.isAnswered(id)) throw new NoAnswerError();
    if (!event) return undefined;
    if (await isFalseZapReceipt(event)) throw new Error("Invalid zap receipt");
    if (!isEventDeleted(event)) threadService.addRepliesToThread([event]);
    return event;
  });
  const event = value && !isEventDeleted(value) ? value : undefined;
  const isSilent = !event && error instanceof NoAnswerError;
  return { isFetching, isSilent, error: eventId ? error : NO_ID_ERROR, event };
}
