import type { NostrEvent } from "nostr-tools/core";
import { Metadata, RelayList } from "nostr-tools/kinds";
import { decode } from "nostr-tools/nip19";
import { MAX_RELAY_HINTS } from "../../constants/limits.ts";
import type { IndexedDbService } from "../../database/indexedDbService.ts";
import { createBareProfile, type Profile, parseProfile } from "../../events/profile.ts";
import { isValidPubkey, userIdToPubkey } from "../../events/userIds.ts";
import { excludeDefaultRelays } from "../../relays/relayUrls.ts";
import { BoundedMap } from "../../util/boundedMap.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { createLoader } from "../../util/loader.ts";
import type { BigRelayEvents } from "../lookups/bigRelayEvents.ts";
import type { EventLookups } from "../lookups/eventLookups.ts";
import { ignoreNoAnswer } from "../lookups/lookUp.ts";
import type { UserLists } from "../lookups/userLists.ts";
import type { RelaySettings } from "../relaySettings.ts";
import type { UserIndex } from "./userIndex.ts";

export const PROFILE_CACHE_SIZE = 5000;
const RELAYS_PER_AUTHOR = 5;
const FRESH_FOR_SECONDS = 3 * 24 * 60 * 60;
const PROFILES_PER_TURN = 20;
const TURN_PAUSE_MS = 1000;

export interface ProfileDeps
  extends BigRelayEvents,
    UserIndex,
    Pick<UserLists, "fetchFollowings">,
    Pick<EventLookups, "fetchEventFromRelays">,
    Pick<RelaySettings, "getBrowsingRelays" | "isChosenRelay"> {
  database: Pick<
    IndexedDbService,
    "getReplaceableEvent" | "getManyReplaceableEvents" | "putReplaceableEvent"
  >;
  /** Whoever is logged in. */
  getPubkey: () => string | undefined;
}

function readUser(id: string): { pubkey: string; relays: string[] } {
  if (isValidPubkey(id)) return { pubkey: id, relays: [] };
  if (!/^(npub1|nprofile1)/.test(id)) throw new Error("Invalid id");
  const { type, data } = decode(id);
  if (type === "npub") return { pubkey: data, relays: [] };
  if (type === "nprofile") {
    return { pubkey: data.pubkey, relays: (data.relays ?? []).slice(0, MAX_RELAY_HINTS) };
  }
  throw new Error("Invalid id");
}

/** People's names and pictures: from the database first, from relays when that is old. */
export function createProfiles(deps: ProfileDeps) {
  const { fetchEventFromRelays, fetchRelayList, fetchFollowings, database } = deps;
  const { getBrowsingRelays, isChosenRelay, getPubkey } = deps;
  const { addUsernameToIndex, searchNpubsFromLocal } = deps;
  const { replaceableEventFromBigRelaysDataloader, updateReplaceableEventFromBigRelaysCache } = deps;

  /** As they were read last, by public key. */
  const known = new BoundedMap<string, { eventId: string; profile: Profile }>({
    maxSize: PROFILE_CACHE_SIZE,
  });

  /** The same object for the same event: who shows it already needn't draw it again. */
  function readProfile(event: NostrEvent): Profile {
    const before = known.get(event.pubkey);
    if (before?.eventId === event.id) return before.profile;
    const profile = parseProfile(event);
    known.set(event.pubkey, { eventId: event.id, profile });
    return profile;
  }

  const profileDataloader = createLoader<string, Profile | null>({
    loadEach: (ids) => ids.map((id) => _fetchProfile(id).catch(() => null)),
    cacheSize: PROFILE_CACHE_SIZE,
    getCacheKey: (id) => id,
  });

  async function listOtherRelays(pubkey: string, hints: string[]): Promise<string[]> {
    if (hints.length > 0) return hints;
    const { write } = await fetchRelayList(pubkey);
    const urls = excludeDefaultRelays(write.slice(0, RELAYS_PER_AUTHOR));
    if (urls.length > 0) return urls;
    // A relay that a link has brought would learn who reads from the question for the reader's own name.
    const browsed = getBrowsingRelays().filter((url) => pubkey !== getPubkey() || isChosenRelay(url));
    return excludeDefaultRelays(browsed);
  }

  async function _fetchProfileEvent(id: string, onanswer: () => void): Promise<NostrEvent | undefined> {
    const { pubkey, relays } = readUser(id);
    const asking = replaceableEventFromBigRelaysDataloader.load({ pubkey, kind: Metadata });
    let event = await asking.catch(ignoreNoAnswer);
    if (event !== undefined) onanswer();
    if (!event) {
      const urls = await listOtherRelays(pubkey, relays);
      const ask = (kind: number) =>
        fetchEventFromRelays(urls, { authors: [pubkey], kinds: [kind], limit: 1 }, { onanswer });
      // Who is known only where the code says tells only there where the notes are.
      const findRelayList = async () => {
        const relayList = relays.length > 0 && (await ask(RelayList));
        if (relayList) await updateReplaceableEventFromBigRelaysCache(relayList);
      };
      [event] = await Promise.all([ask(Metadata), findRelayList()]);
      if (!event) return undefined;
      const found = event;
      fireAndForget(() => database.putReplaceableEvent(found));
    }
    addUsernameToIndex(event);
    return event;
  }

  async function _fetchProfile(id: string): Promise<Profile | null> {
    let hasAnswer = false;
    const onanswer = () => {
      hasAnswer = true;
    };
    const event = await _fetchProfileEvent(id, onanswer);
    if (event) return readProfile(event);
    // There may be one all the same: the next one who asks starts anew.
    if (!hasAnswer) profileDataloader.clear(id);
    return createBareProfile(userIdToPubkey(id));
  }

  /** By public key. All that a row shows of its author asks at the same moment. */
  const reading = new Map<string, Promise<NostrEvent | null | undefined>>();

  function readStored(pubkey: string): Promise<NostrEvent | null | undefined> {
    const running = reading.get(pubkey);
    if (running) return running;
    const next = database.getReplaceableEvent(pubkey, Metadata).finally(() => reading.delete(pubkey));
    reading.set(pubkey, next);
    return next;
  }

  /** Takes a public key, npub or nprofile. Who has no profile gets one with the short form of the key as name. */
  async function fetchProfile(id: string, isCacheSkipped = false): Promise<Profile | null> {
    if (isCacheSkipped) return _fetchProfile(id);
    const event = await readStored(userIdToPubkey(id, true));
    if (!event) return profileDataloader.load(id);
    const isOld = event.created_at < Math.floor(Date.now() / 1000) - FRESH_FOR_SECONDS;
    if (isOld) fireAndForget(() => profileDataloader.load(id));
    return readProfile(event);
  }

  return {
    fetchProfile,

    /** Who shows somebody for the first time has this at once; `fetchProfile` then tells whether it is the newest one. */
    peekProfile: (id: string): Profile | undefined => known.get(userIdToPubkey(id))?.profile,

    /** Reads what the database has of these people before anybody asks. */
    async readAheadProfiles(pubkeys: string[]): Promise<void> {
      const events = await database.getManyReplaceableEvents(pubkeys, Metadata);
      for (const event of events) if (event) readProfile(event);
    },

    /** Stores the newest profile of somebody, an own one for instance. */
    async updateProfileEventCache(event: NostrEvent): Promise<void> {
      addUsernameToIndex(event);
      await updateReplaceableEventFromBigRelaysCache(event);
    },

    async searchProfilesFromLocal(query: string, limit = 100): Promise<Profile[]> {
      const npubs = await searchNpubsFromLocal(query, limit);
      const profiles = await Promise.all(npubs.map((npub) => fetchProfile(npub).catch(() => null)));
      return profiles.filter((profile) => profile !== null);
    },

    /** Learns the names of the people whom somebody follows, a few at a time. */
    async initUserIndexFromFollowings(pubkey: string, signal: AbortSignal): Promise<void> {
      const followings = await fetchFollowings(pubkey, false);
      for (let next = 0; next < followings.length && !signal.aborted; next += PROFILES_PER_TURN) {
        const turn = followings.slice(next, next + PROFILES_PER_TURN);
        await Promise.allSettled(turn.map((following) => fetchProfile(following)));
        await new Promise((resolve) => setTimeout(resolve, TURN_PAUSE_MS));
      }
    },
  };
}
