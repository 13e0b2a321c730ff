import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useEffectEvent, useMemo, useState } from "react";
import { SIGNER_REQUEST_TIMEOUT } from "../../services/client/signerRequests.ts";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import { listenOnline } from "../../services/util/online.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { type NostrValue, useNostr } from "../contexts/NostrContext.ts";
import {
  createListOwner,
  type ListOwner,
  moveToNip44,
  type PeopleList,
  readPrivateTags,
} from "./changePeopleList.ts";

/** In each part the one listed last comes first. */
interface ListedPeople {
  publicPubkeys: string[];
  privatePubkeys: string[];
  /** Whose list this is, once the private part was read, too. */
  listPubkey: string | null;
}

const NOBODY: ListedPeople = { publicPubkeys: [], privatePubkeys: [], listPubkey: null };

/** A list without a private part is known as soon as it is there. */
const readWhole = (event: NostrEvent | null): ListedPeople | undefined =>
  event && !event.content
    ? { publicPubkeys: getPubkeysFromPTags(event.tags), privatePubkeys: [], listPubkey: event.pubkey }
    : undefined;

/**
 * Shows the public part at once, and the private one as soon as it can be read. Whoever is known from an earlier one
 * stays until then. Gives whether it could be read.
 */
async function readPeople(
  event: NostrEvent,
  owner: ListOwner,
  list: PeopleList,
  show: (change: Partial<ListedPeople>) => void,
): Promise<boolean> {
  show({ publicPubkeys: getPubkeysFromPTags(event.tags) });
  try {
    const reading = readPrivateTags(event, owner, list);
    // Remote signers may never answer, or late.
    withTimeLimit(reading, SIGNER_REQUEST_TIMEOUT).catch(() => show({ listPubkey: owner.pubkey }));
    const privateTags = await reading;
    show({ privatePubkeys: getPubkeysFromPTags(privateTags), listPubkey: owner.pubkey });
    if (privateTags.length > 0) await moveToNip44(event, owner, list);
    return true;
  } catch (error) {
    console.error(`Failed to decrypt ${list.name} content`, error);
    show({ listPubkey: owner.pubkey });
    return false;
  }
}

/** Whom the current account has in one of its lists. `event` is the newest version known. */
export function useListedPeople(
  event: NostrEvent | null,
  createList: (nostr: NostrValue) => PeopleList,
): ListedPeople {
  const nostr = useNostr();
  const { pubkey, areListsKnown } = nostr;
  const [found, setFound] = useState<ListedPeople & { owner: string | null }>(() => {
    const whole = event?.pubkey === pubkey ? readWhole(event) : undefined;
    return { ...(whole ?? NOBODY), owner: whole ? pubkey : null };
  });
  const read = useEffectEvent(
    (owner: string, list: NostrEvent, show: (change: Partial<ListedPeople>) => void) =>
      readPeople(list, createListOwner(nostr, owner), createList(nostr), show),
  );

  useEffect(() => {
    if (!pubkey || event?.pubkey !== pubkey) return;
    let isWanted = true;
    let stopWaiting = () => {};
    const show = (change: Partial<ListedPeople>) => {
      if (!isWanted) return;
      setFound((known) => ({ ...(known.owner === pubkey ? known : NOBODY), ...change, owner: pubkey }));
    };
    async function look(owner: string, list: NostrEvent): Promise<void> {
      stopWaiting();
      const isRead = await read(owner, list, show);
      // Whoever has just said no is not asked at every turn.
      if (!isRead && isWanted) stopWaiting = listenOnline(() => look(owner, list));
    }
    void look(pubkey, event);
    return () => {
      isWanted = false;
      stopWaiting();
    };
  }, [pubkey, event]);

  // Without an answer from a relay the account may well have one.
  const withoutList = areListsKnown ? pubkey : null;
  const nobody = useMemo(() => ({ ...NOBODY, listPubkey: withoutList }), [withoutList]);
  if (!event) return nobody;
  return found.owner === pubkey ? found : NOBODY;
}
