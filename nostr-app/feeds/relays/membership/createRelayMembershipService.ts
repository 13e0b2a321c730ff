import type { NostrEvent } from "nostr-tools/core";
import type { ClientService } from "../../../services/client/clientService.ts";
import { NoAnswerError } from "../../../services/client/lookups/lookUp.ts";
import { sortEventsNewestFirst } from "../../../services/events/eventOrder.ts";
import { getFirstTagValue, getTagValues } from "../../../services/events/tags.ts";
import { isValidPubkey } from "../../../services/events/userIds.ts";
import { createLoader } from "../../../services/util/loader.ts";

const MEMBER_LIST_KIND = 13534;
const INVITE_CODE_KIND = 28935;
const CACHE_SIZE = 100;

/** A relay and the key under which it speaks. */
interface RelayIdentity {
  url: string;
  pubkey: string;
}

/** Who belongs to relays that admit members only, as far as this page has asked or knows better. */
export function createRelayMembershipService({ fetchEvents }: Pick<ClientService, "fetchEvents">) {
  /** The newest event of that kind by the relay itself. Fails when the relay didn't answer. */
  async function askRelay({ url, pubkey }: RelayIdentity, kind: number): Promise<NostrEvent | undefined> {
    let hasAnswer = false;
    const onanswer = () => {
      hasAnswer = true;
    };
    const events = await fetchEvents([url], { kinds: [kind], authors: [pubkey], limit: 1 }, { onanswer });
    if (!hasAnswer && events.length === 0) throw new NoAnswerError();
    return sortEventsNewestFirst(events)[0];
  }

  async function loadMembers(relay: RelayIdentity): Promise<Set<string>> {
    const list = await askRelay(relay, MEMBER_LIST_KIND);
    return new Set(list && getTagValues(list, "member").filter(isValidPubkey));
  }

  const membershipListDataLoader = createLoader({
    loadEach: (relays: readonly RelayIdentity[]) => relays.map(loadMembers),
    cacheSize: CACHE_SIZE,
    getCacheKey: ({ url }) => url,
  });

  async function changeMembers(url: string, change: (members: Set<string>) => void): Promise<void> {
    const key = { url, pubkey: "" };
    if (!membershipListDataLoader.has(key)) return;
    const members = await membershipListDataLoader.load(key).catch(() => undefined);
    if (members) change(members);
  }

  return {
    /** Asks a relay once. What it didn't answer is asked again the next time, and counts as no until then. */
    async checkMembership(url: string, pubkey: string, relayPubkey?: string): Promise<boolean> {
      if (!relayPubkey) return false;
      try {
        return (await membershipListDataLoader.load({ url, pubkey: relayPubkey })).has(pubkey);
      } catch (error) {
        console.error("Error checking relay membership:", error);
        return false;
      }
    },

    /** A code that lets somebody else in; null when the relay gives none. */
    async requestInviteCode(url: string, relayPubkey: string): Promise<string | null> {
      try {
        const invitation = await askRelay({ url, pubkey: relayPubkey }, INVITE_CODE_KIND);
        return (invitation && getFirstTagValue(invitation, "claim")) ?? null;
      } catch (error) {
        console.error("Error requesting invite code:", error);
        return null;
      }
    },

    /** These two keep what is known in step with what the relay has just accepted. */
    addNewMember: (url: string, pubkey: string) => changeMembers(url, (members) => members.add(pubkey)),
    removeMember: (url: string, pubkey: string) => changeMembers(url, (members) => members.delete(pubkey)),
  };
}
