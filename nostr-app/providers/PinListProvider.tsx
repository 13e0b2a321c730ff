/*
 * Offers the ids of the notes the user has pinned, with actions that pin or unpin one. An action
 * passes `addNote` or `removeNote` to `changeOwnList`, while `showProgress` tells the user how it
 * goes. The ids are worked out from `pinListEvent` alone, so they change when that event does and
 * not when an action starts.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Pinlist, ShortTextNote } from "nostr-tools/kinds";
import { type ReactNode, useMemo } from "react";
import { lookupMessage } from "../i18n/lookupMessage.ts";
import { MAX_PINNED_NOTES } from "../services/constants/limits.ts";
import { createPinListDraftEvent } from "../services/events/listDrafts.ts";
import { buildListTag, isListTagOf } from "../services/events/listedEvents.ts";
import { getPinnedEventIds } from "../services/events/pinList.ts";
import { tagNameEquals } from "../services/events/tags.ts";
import { useNostr } from "./contexts/NostrContext.ts";
import { PinListContext } from "./contexts/PinListContext.ts";
import { useLatest } from "./hooks/useLatest.ts";
import { changeOwnList } from "./ownListChange.ts";
import { showProgress } from "./showProgress.ts";

const isNote = tagNameEquals("e");

/**
 * A new note takes the place of the oldest one at most: other clients may show more of them. One that is in the list, but
 * so far back that it doesn't show, comes to the front.
 */
function addNote(tags: string[][], event: NostrEvent): string[][] | undefined {
  // These are the ids that show. An event listed further back is not among them and goes on to be
  // moved.
  if (getPinnedEventIds({ tags }).has(event.id)) return undefined;
  const others = removeNote(tags, event);
  // New notes stand at the end. Moving one there doesn't lengthen the list, so no other has to
  // give way.
  if (others) return [...others, buildListTag(event)];
  const isFull = tags.filter(isNote).length >= MAX_PINNED_NOTES;
  // The first `e` tag is the oldest; -1 matches no index and drops nothing. With a limit of 2,
  // notes a and b plus c become b and c. A list of 4 made elsewhere loses one, gains one and stays
  // at 4.
  const oldest = isFull ? tags.findIndex(isNote) : -1;
  return [...tags.filter((_, index) => index !== oldest), buildListTag(event)];
}

function removeNote(tags: string[][], event: NostrEvent): string[][] | undefined {
  // Undefined says that the event isn't listed, which `addNote` relies on to tell moving from
  // adding.
  const isThis = isListTagOf(event);
  return tags.some(isThis) ? tags.filter((tag) => !isThis(tag)) : undefined;
}

export function PinListProvider({ children }: { children: ReactNode }) {
  const nostr = useNostr();
  const getNostr = useLatest(nostr);
  const { pinListEvent } = nostr;
  const pinnedEventHexIdSet = useMemo(() => getPinnedEventIds(pinListEvent), [pinListEvent]);

  const actions = useMemo(() => {
    async function changePins(
      event: NostrEvent,
      change: typeof addNote,
      [loading, success, failure]: [string, string, string],
    ): Promise<void> {
      // Taken once, so that the check, the change and the update belong to the same account, even
      // if another one is chosen meanwhile.
      const owner = getNostr();
      // Others' notes and other kinds end here without a message, and so does everything while no
      // account is there, since no event has its pubkey.
      if (event.kind !== ShortTextNote || event.pubkey !== owner.pubkey) return;
      const step = changeOwnList(owner, {
        kind: Pinlist,
        change: (tags) => change(tags, event),
        createDraft: createPinListDraftEvent,
        update: owner.updatePinListEvent,
      });
      await showProgress(step, {
        loading: lookupMessage(loading),
        success: lookupMessage(success),
        getFailure: (error) => lookupMessage(failure, { error }),
      });
    }
    return {
      pin: (event: NostrEvent) =>
        changePins(event, addNote, ["Pinning...", "Pinned!", "Failed to pin: {{error}}"]),
      unpin: (event: NostrEvent) =>
        changePins(event, removeNote, ["Unpinning...", "Unpinned!", "Failed to unpin: {{error}}"]),
    };
  }, [getNostr]);

  const value = useMemo(() => ({ pinnedEventHexIdSet, ...actions }), [pinnedEventHexIdSet, actions]);
  return <PinListContext value={value}>{children}</PinListContext>;
}
