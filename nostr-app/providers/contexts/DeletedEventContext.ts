/*
 * Lets components report an event as deleted and ask about others. Memos and effects that call
 * `isEventDeleted` need it among their dependencies to notice a deletion.
 */
import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

export interface DeletedEvents {
  addDeletedEvent: (event: NostrEvent) => void;
  /** Another function whenever an event has been deleted. */
  isEventDeleted: (event: NostrEvent) => boolean;
}

export const DeletedEventContext = createContext<DeletedEvents | undefined>(undefined);

export const useDeletedEvent = () =>
  useProvided(DeletedEventContext, "useDeletedEvent must be used within a DeletedEventProvider");
