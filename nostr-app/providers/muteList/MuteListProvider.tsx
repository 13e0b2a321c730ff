/*
 * Provides the user's mute list and the actions that change it. `useListedPeople` gives the public
 * and private keys of the list, from which the sets for reading are built. An action makes a list
 * change out of a public key and hands it to one shared runner, which passes it to
 * `changePeopleList` together with the current account. A failure is shown to the user and not
 * passed on to the caller.
 */
import { Mutelist } from "nostr-tools/kinds";
import { type ReactNode, useMemo, useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { createMuteListDraftEvent } from "../../services/events/listDrafts.ts";
import { confirmLate } from "../../services/util/confirmLate.ts";
import { type MuteList, MuteListContext } from "../contexts/MuteListContext.ts";
import { type NostrValue, useNostr } from "../contexts/NostrContext.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { changePeopleList, createListOwner, type PeopleList } from "../peopleLists/changePeopleList.ts";
import {
  addToPrivate,
  addToPublic,
  type ListChange,
  moveToPrivate,
  moveToPublic,
  removeFromBoth,
} from "../peopleLists/listParts.ts";
import { useListedPeople } from "../peopleLists/useListedPeople.ts";
import { showFailure } from "../showFailure.ts";

function createMuteList({ updateMuteListEvent }: NostrValue): PeopleList {
  return {
    kind: Mutelist,
    name: "mute list",
    tag: "MuteList",
    createDraft: createMuteListDraftEvent,
    update: (event, privateTags = []) => updateMuteListEvent(event, privateTags),
    // A refusal comes out as an error, not as a false value: returning normally means that the
    // user has agreed.
    async confirmFirst() {
      if (await confirmLate(lookupMessage("MuteListNotFoundConfirmation"))) return;
      throw new Error(lookupMessage("Mute list not found"));
    },
  };
}

type MuteActions = Pick<
  MuteList,
  "mutePubkeyPublicly" | "mutePubkeyPrivately" | "unmutePubkey" | "switchToPublicMute" | "switchToPrivateMute"
>;

/** `change` tells of its failure under the name given. */
function createActions(change: (whatFailed: string, change: ListChange) => Promise<void>): MuteActions {
  // The English texts are what `lookupMessage` is given when a change fails.
  return {
    mutePubkeyPublicly: (pubkey) => change("Failed to mute user publicly", addToPublic(pubkey)),
    mutePubkeyPrivately: (pubkey) => change("Failed to mute user privately", addToPrivate(pubkey)),
    unmutePubkey: (pubkey) => change("Failed to unmute user", removeFromBoth(pubkey)),
    switchToPublicMute: (pubkey) => change("Failed to switch to public mute", moveToPublic(pubkey)),
    switchToPrivateMute: (pubkey) => change("Failed to switch to private mute", moveToPrivate(pubkey)),
  };
}

/** Whom the user doesn't want to read. Changes that come quickly wait for one another. */
export function MuteListProvider({ children }: { children: ReactNode }) {
  const nostr = useNostr();
  // Lets the actions stay the same functions while the account and its list change.
  const getNostr = useLatest(nostr);
  const mutes = useListedPeople(nostr.muteListEvent, createMuteList);
  // A count, because changes can overlap: when the first of two ends, it goes from 2 to 1 and
  // `changing` stays true.
  const [runningCount, setRunningCount] = useState(0);
  const changing = runningCount > 0;

  const actions = useMemo(
    () =>
      createActions(async (whatFailed, change) => {
        // Read at the press, so that the change goes to the account of that moment. Without one
        // nothing happens, and the count stays as it is.
        const nostr = getNostr();
        if (!nostr.pubkey) return;
        setRunningCount((count) => count + 1);
        try {
          await changePeopleList(createListOwner(nostr, nostr.pubkey), createMuteList(nostr), change);
        } catch (error) {
          showFailure(lookupMessage(whatFailed), error);
        } finally {
          // Runs after a failure too, or `changing` would stay true.
          setRunningCount((count) => count - 1);
        }
      }),
    [getNostr],
  );

  const value = useMemo(() => {
    const { publicPubkeys, privatePubkeys, listPubkey } = mutes;
    const [publicSet, mutePubkeySet] = [
      new Set(publicPubkeys),
      new Set([...privatePubkeys, ...publicPubkeys]),
    ];
    // The public set is asked first because the other one holds both parts: a key that is in both
    // counts as "public".
    const getMuteType: MuteList["getMuteType"] = (pubkey) => {
      if (publicSet.has(pubkey)) return "public";
      return mutePubkeySet.has(pubkey) ? "private" : null;
    };
    return { mutePubkeySet, listPubkey, getMutePubkeys: () => [...mutePubkeySet], getMuteType };
  }, [mutes]);
  // The start and end of a change make a new context value, but its sets and functions stay the
  // same objects until the list itself changes.
  const muteList = useMemo(() => ({ ...value, ...actions, changing }), [value, actions, changing]);
  return <MuteListContext value={muteList}>{children}</MuteListContext>;
}
