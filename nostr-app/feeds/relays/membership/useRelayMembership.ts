import { useState } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import type { RelayInfoRecord } from "../../../services/database/records.ts";
import { getRelayKey, supportsRelayMembership } from "../../../services/relays/relayFeatures.ts";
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
  const { value, isFetching } = useLookup(
    key,
    async () =>
      pubkey ? relayMembershipService.checkMembership(url, pubkey, getRelayKey(relayInfo)) : false,
    Boolean,
  );
  const [changes, setChanges] = useState(new Map<string, boolean>());
  // While it is asked again its last answer holds.
  const checked = isFetching ? value : (value ?? false);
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
