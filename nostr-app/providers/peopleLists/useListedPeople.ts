import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useEffectEvent, useMemo, useState } from "react";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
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

/** Shows the public part at once, and the private one as soon as it can be read. */
async function readPeople(
  event: NostrEvent,
  owner: ListOwner,
  list: PeopleList,
  show: (change: Partial<ListedPeople>) => void,
): Promise<void> {
  show({ publicPubkeys: getPubkeysFromPTags(event.tags) });
  let privateTags: string[][] = [];
  try {
    privateTags = await readPrivateTags(event, owner, list);
  } catch (error) {
    console.error(`Failed to decrypt ${list.name} content`, error);
  }
  show({ privatePubkeys: getPubkeysFromPTags(privateTags), listPubkey: owner.pubkey });
  if (privateTags.length > 0) await moveToNip44(event, owner, list);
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
    const wanted = new AbortController();
    void read(pubkey, event, (change) => {
      if (wanted.signal.aborted) return;
      setFound((known) => ({ ...(known.owner === pubkey ? known : NOBODY), ...change, owner: pubkey }));
    });
    return () => wanted.abort();
  }, [pubkey, event]);

  // Without an answer from a relay the account may well have one.
  const withoutList = areListsKnown ? pubkey : null;
  const nobody = useMemo(() => ({ ...NOBODY, listPubkey: withoutList }), [withoutList]);
  if (!event) return nobody;
  return found.owner === pubkey ? found : NOBODY;
}
