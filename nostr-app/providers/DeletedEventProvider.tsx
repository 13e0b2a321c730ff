import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useCallback, useMemo, useState } from "react";
import { getEventKey } from "../services/events/coordinates.ts";
import { DeletedEventContext } from "./contexts/DeletedEventContext.ts";

/** Hides what the user has deleted, until the page is loaded anew: relays may take their time. */
export function DeletedEventProvider({ children }: { children: ReactNode }) {
  const [deletedKeys, setDeletedKeys] = useState(new Set<string>());
  const addDeletedEvent = useCallback(
    (event: NostrEvent) => setDeletedKeys((keys) => new Set(keys).add(getEventKey(event))),
    [],
  );
  const value = useMemo(
    () => ({ addDeletedEvent, isEventDeleted: (event: NostrEvent) => deletedKeys.has(getEventKey(event)) }),
    [addDeletedEvent, deletedKeys],
  );
  return <DeletedEventContext value={value}>{children}</DeletedEventContext>;
}
