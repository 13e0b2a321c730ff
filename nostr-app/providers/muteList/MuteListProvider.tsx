import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useEffect, useEffectEvent, useMemo, useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import { type MuteList, MuteListContext } from "../contexts/MuteListContext.ts";
import { type NostrValue, useNostr } from "../contexts/NostrContext.ts";
import { guardAccount } from "../guardAccount.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { showFailure } from "../showFailure.ts";
import { changeMuteList, type MuteListOwner, moveToNip44, readPrivateTags } from "./muteListChanges.ts";
import {
  addToPrivate,
  addToPublic,
  type MuteChange,
  moveToPrivate,
  moveToPublic,
  removeFromBoth,
} from "./muteTags.ts";

interface Mutes {
  publicPubkeys: string[];
  privatePubkeys: string[];
  /** Whose list this is, once the private part was read, too. */
  listPubkey: string | null;
}

const NOBODY: Mutes = { publicPubkeys: [], privatePubkeys: [], listPubkey: null };

function createOwner(nostr: NostrValue, pubkey: string): MuteListOwner {
  return { ...nostr, pubkey, checkAccount: guardAccount(nostr.followAccount) };
}

/** Shows the public part at once, and the private one as soon as it can be read. */
async function readMutes(
  event: NostrEvent,
  owner: MuteListOwner,
  show: (change: Partial<Mutes>) => void,
): Promise<void> {
  show({ publicPubkeys: getPubkeysFromPTags(event.tags) });
  let privateTags: string[][] = [];
  try {
    privateTags = await readPrivateTags(event, owner);
  } catch (error) {
    console.error("Failed to decrypt mute list content", error);
  }
  show({ privatePubkeys: getPubkeysFromPTags(privateTags), listPubkey: owner.pubkey });
  if (privateTags.length > 0) await moveToNip44(event, owner);
}

/** Whom the current account has muted. */
function useMutes(nostr: NostrValue): Mutes {
  const { pubkey, muteListEvent, notificationsSeenAt } = nostr;
  const [found, setFound] = useState<Mutes & { owner: string | null }>({ ...NOBODY, owner: null });
  const createCurrentOwner = useEffectEvent((owner: string) => createOwner(nostr, owner));

  useEffect(() => {
    if (!pubkey || !muteListEvent) return;
    const wanted = new AbortController();
    readMutes(muteListEvent, createCurrentOwner(pubkey), (change) => {
      if (wanted.signal.aborted) return;
      setFound((known) => ({ ...(known.owner === pubkey ? known : NOBODY), ...change, owner: pubkey }));
    });
    return () => wanted.abort();
  }, [pubkey, muteListEvent]);

  // By then all lists of the account have been looked for.
  const withoutList = notificationsSeenAt >= 0 ? pubkey : null;
  const nobody = useMemo(() => ({ ...NOBODY, listPubkey: withoutList }), [withoutList]);
  if (!muteListEvent) return nobody;
  return found.owner === pubkey ? found : NOBODY;
}

type MuteActions = Pick<
  MuteList,
  "mutePubkeyPublicly" | "mutePubkeyPrivately" | "unmutePubkey" | "switchToPublicMute" | "switchToPrivateMute"
>;

/** `change` tells of its failure under the name given. */
function createActions(change: (whatFailed: string, change: MuteChange) => Promise<void>): MuteActions {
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
  const getNostr = useLatest(nostr);
  const mutes = useMutes(nostr);
  const [runningCount, setRunningCount] = useState(0);
  const changing = runningCount > 0;

  const actions = useMemo(
    () =>
      createActions(async (whatFailed, change) => {
        const { pubkey } = getNostr();
        if (!pubkey) return;
        setRunningCount((count) => count + 1);
        try {
          await changeMuteList(createOwner(getNostr(), pubkey), change);
        } catch (error) {
          showFailure(lookupMessage(whatFailed), error);
        } finally {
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
    const getMuteType: MuteList["getMuteType"] = (pubkey) => {
      if (publicSet.has(pubkey)) return "public";
      return mutePubkeySet.has(pubkey) ? "private" : null;
    };
    return { mutePubkeySet, listPubkey, getMutePubkeys: () => [...mutePubkeySet], getMuteType };
  }, [mutes]);
  const muteList = useMemo(() => ({ ...value, ...actions, changing }), [value, actions, changing]);
  return <MuteListContext value={muteList}>{children}</MuteListContext>;
}
