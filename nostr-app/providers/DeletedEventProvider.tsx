import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { getEventKey } from "../services/events/coordinates.ts";
import { announceDeletion, listenDeletions } from "../services/events/deletions.ts";
import { forgetLastScreen } from "../services/lastScreen/keepLastScreen.ts";
import { DeletedEventContext } from "./contexts/DeletedEventContext.ts";

/** Hides what the user has deleted, until the page is loaded anew: relays may take their time. */
export function DeletedEventProvider({ children }: { children: ReactNode }) {
  // With the date of what was deleted: a newer version of a list or an article shows again.
  const [deletedDates, setDeletedDates] = useState(new Map<string, number>());
  useEffect(
    () =>
      listenDeletions((event) => {
        forgetLastScreen();
        const key = getEventKey(event);
        setDeletedDates((dates) =>
          new Map(dates).set(key, Math.max(event.created_at, dates.get(key) ?? event.created_at)),
        );
      }),
    [],
  );
  const value = useMemo(
    () => ({
      addDeletedEvent: announceDeletion,
      isEventDeleted: (event: NostrEvent) =>
        event.created_at <= (deletedDates.get(getEventKey(event)) ?? Number.NEGATIVE_INFINITY),
    }),
    [deletedDates],
  );
  return <DeletedEventContext value={value}>{children}</DeletedEventContext>;
}
