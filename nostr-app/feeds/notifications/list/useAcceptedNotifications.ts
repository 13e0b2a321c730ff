/*
 * Narrows the notification events to those that the user's filter accepts. A change of account,
 * mute list state, events or filter makes a new work function for useWorkedOut, and the result
 * carries the pubkey it was made for.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useNotificationFilter } from "../../../providers/notifications/useNotificationFilter.ts";
import { useWorkedOut } from "../../list/useWorkedOut.ts";
import { useIsMuteListKnown } from "../service/useIsMuteListKnown.ts";
import { useNotificationEvents } from "../service/useNotificationTimeline.ts";

interface Accepted {
  pubkey: string | null;
  events: NostrEvent[];
}

const NOTHING: Accepted = { pubkey: null, events: [] };

/** Asks about each event once. */
function createMemory(isAccepted: (event: NostrEvent) => Promise<boolean>) {
  const answers = new Map<string, Promise<boolean>>();
  return (event: NostrEvent): Promise<boolean> => {
    // The promise is stored, not its result, so a second question about the same id shares one
    // that is still pending. A failure counts as not accepted and is remembered until isAccepted
    // changes.
    const answer = answers.get(event.id) ?? isAccepted(event).catch(() => false);
    answers.set(event.id, answer);
    return answer;
  };
}

/** What the user was told and wants to hear, newest first. It stays on the screen while a change of it is worked out. */
export function useAcceptedNotifications(): { events: NostrEvent[]; isWorking: boolean } {
  const { pubkey } = useNostr();
  const events = useNotificationEvents();
  const isAccepted = useNotificationFilter();
  const isMuteListKnown = useIsMuteListKnown();
  const test = useMemo(() => createMemory(isAccepted), [isAccepted]);
  const work = useMemo(
    () => async (): Promise<Accepted> => {
      if (!pubkey || !isMuteListKnown) return NOTHING;
      const answers = await Promise.all(events.map(test));
      // Promise.all keeps the order of its input, so the index links each answer to its event.
      return { pubkey, events: events.filter((_, index) => answers[index]) };
    },
    [pubkey, isMuteListKnown, events, test],
  );
  const { value, isWorking } = useWorkedOut(work, NOTHING);
  // After a switch of account the value may still belong to the previous one; it is then hidden.
  const isOwn = value.pubkey === pubkey;
  return { events: isOwn ? value.events : NOTHING.events, isWorking: isWorking || !isMuteListKnown };
}
