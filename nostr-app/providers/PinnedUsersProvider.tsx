/*
 * Tells whom the account has pinned and lets components pin, unpin or toggle a user. The list has
 * a public and a private part, which `useListedPeople` reads and which are merged here into one
 * set for lookups. Changes go through `changePeopleList`; the actions don't touch the set
 * themselves, and they show failures instead of throwing them.
 */
import { type ReactNode, useMemo } from "react";
import { lookupMessage } from "../i18n/lookupMessage.ts";
import { AdditionalKind } from "../services/constants/kinds.ts";
import { createPinnedUsersDraftEvent } from "../services/events/listDrafts.ts";
import { type NostrValue, useNostr } from "./contexts/NostrContext.ts";
import { type PinnedUsers, PinnedUsersContext } from "./contexts/PinnedUsersContext.ts";
import { useLatest } from "./hooks/useLatest.ts";
import { changePeopleList, createListOwner, type PeopleList } from "./peopleLists/changePeopleList.ts";
import { addUnlessListed, type ListChange, removeFromBoth } from "./peopleLists/listParts.ts";
import { useListedPeople } from "./peopleLists/useListedPeople.ts";
import { showFailure } from "./showFailure.ts";

/**
 * Describes the list for reading and for changing alike, so both agree on its kind. It is built
 * from the account's values because `update` comes from there.
 */
function createPinnedUsersList({ updatePinnedUsersEvent }: NostrValue): PeopleList {
  return {
    kind: AdditionalKind.PINNED_USERS,
    name: "pinned users",
    tag: "PinnedUsers",
    createDraft: createPinnedUsersDraftEvent,
    update: updatePinnedUsersEvent,
    allowsUnreadablePart: true,
  };
}

/** Keeps whom the user has pinned. Stands inside `PinListProvider`. */
export function PinnedUsersProvider({ children }: { children: ReactNode }) {
  const nostr = useNostr();
  const getNostr = useLatest(nostr);
  const { publicPubkeys, privatePubkeys, listPubkey } = useListedPeople(
    nostr.pinnedUsersEvent,
    createPinnedUsersList,
  );

  const actions = useMemo(() => {
    async function change(whatFailed: string, listChange: ListChange): Promise<void> {
      // One snapshot serves the whole change, so the owner and `update` can't come from different
      // accounts.
      const owner = getNostr();
      // Without an account nothing happens, and no message appears.
      if (!owner.pubkey) return;
      try {
        await changePeopleList(
          createListOwner(owner, owner.pubkey),
          createPinnedUsersList(owner),
          listChange,
        );
      } catch (error) {
        showFailure(lookupMessage(whatFailed), error);
      }
    }
    return {
      pinUser: (pubkey: string) => change("Failed to pin user", addUnlessListed(pubkey)),
      unpinUser: (pubkey: string) => change("Failed to unpin user", removeFromBoth(pubkey)),
    };
  }, [getNostr]);

  const value = useMemo((): PinnedUsers => {
    // Whoever stands in both parts counts once, and nothing here tells the parts apart.
    const pinnedPubkeySet = new Set([...privatePubkeys, ...publicPubkeys]);
    const isPinned = (pubkey: string) => pinnedPubkeySet.has(pubkey);
    // Goes by the set of this render: called twice before the next one, it asks for the same
    // change both times.
    const togglePin = (pubkey: string) =>
      isPinned(pubkey) ? actions.unpinUser(pubkey) : actions.pinUser(pubkey);
    return { pinnedPubkeySet, listPubkey, isPinned, togglePin, ...actions };
  }, [publicPubkeys, privatePubkeys, listPubkey, actions]);
  return <PinnedUsersContext value={value}>{children}</PinnedUsersContext>;
}
