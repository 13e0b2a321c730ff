import { useEffect, useEffectEvent, useState } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import type { RelayInfoRecord } from "../../../services/database/records.ts";
import { getRelayKey, supportsRelayMembership } from "../../../services/relays/relayFeatures.ts";
import { clientService } from "../../../services/singletons.ts";
import { relayMembershipService } from "./relayMembershipService.ts";

export interface RelayMembership {
  /** Whether the relay admits members only. */
  isSupported: boolean;
  /** Whether the current account is one; nothing until that is known. */
  isMember: boolean | undefined;
  /** The relay has just accepted that this account joins or leaves. */
  setMember: (pubkey: string, isMember: boolean) => void;
}

export function useRelayMembership(relayInfo: RelayInfoRecord): RelayMembership {
  const { pubkey } = useNostr();
  const { url } = relayInfo;
  const isSupported = supportsRelayMembership(relayInfo);
  const createKey = (account: string) => `${url} ${account}`;
  const key = isSupported && pubkey ? createKey(pubkey) : undefined;
  const check = async () =>
    pubkey ? relayMembershipService.checkMembership(url, pubkey, getRelayKey(relayInfo)) : false;
  const { value, isFetching } = useLookup(key, check, Boolean);
  const [changes, setChanges] = useState(new Map<string, boolean>());
  // While it is asked again its last answer holds.
  const checked = isFetching ? value : (value ?? false);
  const checkAgain = useEffectEvent(async (account: string) => {
    if (await check()) setChanges((known) => new Map([[account, true], ...known]));
  });
  // Some relays tell only those who have logged in, and for the relay of a link that waits for a press.
  useEffect(() => {
    if (key === undefined || checked !== false) return undefined;
    return clientService.awaitChosenRelays([url], () => void checkAgain(key));
  }, [key, checked, url]);
  return {
    isSupported,
    isMember: key === undefined ? false : (changes.get(key) ?? checked),
    setMember(account, isMember) {
      const remember = isMember ? relayMembershipService.addNewMember : relayMembershipService.removeMember;
      void remember(url, account);
      setChanges((known) => new Map(known).set(createKey(account), isMember));
    },
  };
}
