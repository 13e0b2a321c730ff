import type { NostrEvent } from "nostr-tools/core";
import {
  Application,
  BookmarkList,
  Contacts,
  Metadata,
  Mutelist,
  Pinlist,
  RelayList as RelayListKind,
  UserEmojiList,
} from "nostr-tools/kinds";
import type { OwnLists, OwnListUpdates } from "../../providers/contexts/NostrContext.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import { ignoreNoAnswer } from "../../services/client/lookups/lookUp.ts";
import { AdditionalKind, ApplicationDataKey } from "../../services/constants/kinds.ts";
import type { IndexedDbService } from "../../services/database/indexedDbService.ts";
import { parseCoordinate } from "../../services/events/coordinates.ts";
import { createBareProfile, parseProfile } from "../../services/events/profile.ts";
import { listWriteRelays, MAX_LISTED_RELAYS, parseRelayList } from "../../services/events/relayList.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { afterFirstNotes } from "../../services/util/firstNotes.ts";
import { runInTurn } from "../../services/util/runInTurn.ts";
import { createStore } from "../../services/util/store.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";

const MAX_RELAYS = 4;
const RETRY_AFTER_MS = 30_000;
/** So long what the relays have said holds: other devices change the lists, too. */
const KNOWN_FOR_MS = 10 * 60_000;
/** So long the lists may keep somebody waiting who has chosen other relays. */
const TAKING_ALONG_LIMIT_MS = 8000;

const NOTHING: OwnLists = {
  profile: null,
  profileEvent: null,
  relayList: null,
  followListEvent: null,
  muteListEvent: null,
  bookmarkListEvent: null,
  favoriteRelaysEvent: null,
  userEmojiListEvent: null,
  pinListEvent: null,
  pinnedUsersEvent: null,
  areListsKnown: false,
  areOwnRelaysSilent: false,
};

const NOTHING_SEEN = { notificationsSeenAt: -1 };

const FIELD_BY_KIND = {
  [Metadata]: "profileEvent",
  [Contacts]: "followListEvent",
  [Mutelist]: "muteListEvent",
  [BookmarkList]: "bookmarkListEvent",
  [AdditionalKind.FAVORITE_RELAYS]: "favoriteRelaysEvent",
  [UserEmojiList]: "userEmojiListEvent",
  [Pinlist]: "pinListEvent",
  [AdditionalKind.PINNED_USERS]: "pinnedUsersEvent",
} as const satisfies Record<number, keyof OwnLists>;

/** Lists of the account that show elsewhere. */
const OTHER_KINDS = [
  RelayListKind,
  AdditionalKind.BLOSSOM_SERVER_LIST,
  AdditionalKind.DM_RELAYS,
  AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT,
];

const fieldByKind = new Map(Object.entries(FIELD_BY_KIND).map(([kind, field]) => [Number(kind), field]));

export interface OwnListsDeps {
  client: Pick<
    ClientService,
    | "query"
    | "publishEvent"
    | "replaceableEventFromBigRelaysDataloader"
    | "updateRelayListCache"
    | "updateProfileEventCache"
    | "updateFollowListCache"
    | "updateBlossomServerListEventCache"
    | "initUserIndexFromFollowings"
  >;
  database: Pick<IndexedDbService, "getReplaceableEvent" | "putReplaceableEvent" | "putDecryptedContent">;
  storage: Pick<
    LocalStorageService,
    | "getFilterOutOnionRelays"
    | "getLastReadNotificationTime"
    | "setLastReadNotificationTime"
    | "getRelaysAwaitingLists"
    | "setRelaysAwaitingLists"
  >;
  /** Tells other tabs whose lists have changed. */
  channel: Pick<BroadcastChannel, "postMessage" | "addEventListener">;
}

export type OwnListsService = ReturnType<typeof createOwnLists>;

const getNowSeconds = () => Math.floor(Date.now() / 1000);

/** Ends when the page comes into view later than that, too: timers stand still while the device sleeps. */
async function untilOutdated(signal: AbortSignal): Promise<void> {
  const knownAt = Date.now();
  // The clock may be set back meanwhile.
  while (!signal.aborted && Math.abs(Date.now() - knownAt) < KNOWN_FOR_MS) {
    await untilOnline(KNOWN_FOR_MS, signal);
  }
}

/** The current account's own profile and lists: from the database at once, then from its relays. */
export function createOwnLists({ client, database, storage, channel }: OwnListsDeps) {
  const store = createStore(NOTHING);
  const notificationsSeen = createStore(NOTHING_SEEN);
  let owner: string | null = null;
  let loading = new AbortController();
  let storedShown = Promise.resolve();

  /** Others' lists never get here, whoever published them and whenever. */
  function show(event: NostrEvent): void {
    const field = fieldByKind.get(event.kind);
    if (!field || event.pubkey !== owner) return;
    const shown = store.get()[field];
    if (shown && (shown.id === event.id || shown.created_at > event.created_at)) return;
    store.set({ [field]: event, ...(event.kind === Metadata && { profile: parseProfile(event) }) });
  }

  function showRelayList(pubkey: string, event: NostrEvent | null): void {
    if (pubkey !== owner) return;
    const relayList = parseRelayList(event, storage.getFilterOutOnionRelays());
    // The same object until something in it changes.
    if (JSON.stringify(relayList) !== JSON.stringify(store.get().relayList)) store.set({ relayList });
  }

  /** Whether it is the newest one. */
  async function keep(event: NostrEvent): Promise<boolean> {
    return (await database.putReplaceableEvent(event)).id === event.id;
  }

  async function keepAndShow(event: NostrEvent): Promise<void> {
    if (await keep(event)) show(event);
  }

  async function keepPrivateTags(event: NostrEvent, privateTags: string[][] | undefined): Promise<void> {
    if (!(await keep(event))) return;
    // Without them the list is decrypted once more.
    if (privateTags)
      await database.putDecryptedContent(event.id, JSON.stringify(privateTags)).catch(() => {});
    show(event);
  }

  function showNotificationsSeenAt(pubkey: string, fetchedAt: number): void {
    const { notificationsSeenAt } = notificationsSeen.get();
    const known = Math.max(fetchedAt, storage.getLastReadNotificationTime(pubkey), notificationsSeenAt);
    // A date in the future would hide every new notification.
    const seenAt = Math.min(known, getNowSeconds());
    storage.setLastReadNotificationTime(pubkey, seenAt);
    notificationsSeen.set({ notificationsSeenAt: seenAt });
  }

  async function showStored(pubkey: string, signal: AbortSignal): Promise<void> {
    const read = (kind: number) => database.getReplaceableEvent(pubkey, kind);
    const [relayListEvent, ...events] = await Promise.all([RelayListKind, ...fieldByKind.keys()].map(read));
    if (signal.aborted) return;
    if (relayListEvent) showRelayList(pubkey, relayListEvent);
    for (const event of events) if (event) show(event);
  }

  /** Gives where the account writes, whether anybody has ever told that, and whether a relay has answered now. */
  async function refreshRelayList(pubkey: string, signal: AbortSignal) {
    const key = { pubkey, kind: RelayListKind };
    const loader = client.replaceableEventFromBigRelaysDataloader;
    loader.clear(key);
    const fetched = await loader.load(key).catch(ignoreNoAnswer);
    const event = fetched
      ? await client.updateRelayListCache(fetched)
      : ((await database.getReplaceableEvent(pubkey, RelayListKind)) ?? null);
    if (!signal.aborted) showRelayList(pubkey, event);
    const write = listWriteRelays(parseRelayList(event, storage.getFilterOutOnionRelays()));
    const hasAnswer = fetched !== undefined;
    return { write, isKnown: hasAnswer || event !== null, hasAnswer };
  }

  /** Asks the relays that have not answered yet. */
  async function refreshLists(
    pubkey: string,
    write: string[],
    answered: Set<string>,
    signal: AbortSignal,
  ): Promise<void> {
    // Of a list that is too long nobody knows which relays have the lists.
    const limit = write.length > MAX_LISTED_RELAYS ? write.length : MAX_RELAYS;
    const urls = dedupeRelayUrls(limit, write, getDefaultRelayUrls());
    const storing: Promise<void>[] = [];
    const kinds = [...fieldByKind.keys(), AdditionalKind.BLOSSOM_SERVER_LIST];
    const seenAtFilter = { kinds: [Application], "#d": [ApplicationDataKey.NOTIFICATIONS_SEEN_AT] };
    const events = await client.query(
      urls.filter((url) => !answered.has(url)),
      [
        { authors: [pubkey], kinds },
        { authors: [pubkey], ...seenAtFilter },
      ],
      {
        onanswer: (url) => answered.add(url),
        onevent: (event) => {
          if (signal.aborted || event.kind === Application) return;
          const isServerList = event.kind === AdditionalKind.BLOSSOM_SERVER_LIST;
          storing.push(isServerList ? client.updateBlossomServerListEventCache(event) : keepAndShow(event));
        },
      },
    );
    await Promise.allSettled(storing);
    if (signal.aborted) return;
    if (!store.get().profile) store.set({ profile: createBareProfile(pubkey) });
    const seenAtTimes = events.filter(({ kind }) => kind === Application).map((event) => event.created_at);
    showNotificationsSeenAt(pubkey, Math.max(0, ...seenAtTimes));
  }

  async function indexFollowings(pubkey: string, signal: AbortSignal): Promise<void> {
    await afterFirstNotes();
    if (!signal.aborted) await client.initUserIndexFromFollowings(pubkey, signal);
  }

  /** Ends once a relay that has the lists has answered. */
  async function refresh(pubkey: string, signal: AbortSignal): Promise<void> {
    const answered = new Set<string>();
    let relayList: Awaited<ReturnType<typeof refreshRelayList>> | undefined;
    // Some people write only to relays that are gone for good.
    for (let waitMs = RETRY_AFTER_MS; !signal.aborted; waitMs = Math.min(waitMs * 2, KNOWN_FOR_MS)) {
      if (!relayList?.hasAnswer) relayList = await refreshRelayList(pubkey, signal);
      const { write, isKnown, hasAnswer } = relayList;
      if (!signal.aborted) await refreshLists(pubkey, write, answered, signal);
      if (signal.aborted) return;
      // Most lists are only where the account writes.
      const areOwnRelaysSilent = !write.some((url) => answered.has(url));
      if (store.get().areOwnRelaysSilent !== areOwnRelaysSilent) store.set({ areOwnRelaysSilent });
      if (!store.get().areListsKnown && (hasAnswer || answered.size > 0)) {
        store.set({ areListsKnown: true });
        fireAndForget(() => indexFollowings(pubkey, signal));
      }
      if (isKnown && !areOwnRelaysSilent) return;
      await untilOnline(waitMs, signal);
    }
  }

  async function load(pubkey: string, signal: AbortSignal): Promise<void> {
    storedShown = showStored(pubkey, signal);
    await storedShown;
    fireAndForget(() => takeListsAlong(pubkey, signal));
    while (!signal.aborted) {
      await refresh(pubkey, signal);
      await untilOutdated(signal);
    }
  }

  async function readListsToTakeAlong(pubkey: string): Promise<NostrEvent[]> {
    const events = await Promise.all(
      [...fieldByKind.keys(), ...OTHER_KINDS].map((kind) => database.getReplaceableEvent(pubkey, kind)),
    );
    const sets = events.flatMap((event) =>
      (event?.tags ?? []).flatMap(([name, value = ""]) => {
        const { kind, pubkey: author, identifier } = parseCoordinate(name === "a" ? value : "");
        return author === pubkey ? [database.getReplaceableEvent(pubkey, kind, identifier)] : [];
      }),
    );
    return [...events, ...(await Promise.all(sets))].filter((event) => !!event);
  }

  /** Sends what has not been taken yet; gives whether nothing is left to do. */
  async function takeLeftListsAlong(
    pubkey: string,
    taken: Set<string>,
    signal: AbortSignal,
  ): Promise<boolean> {
    const urls = storage.getRelaysAwaitingLists(pubkey);
    if (urls.length === 0) return true;
    let isComplete = true;
    // One after the other: relays take only so many at once.
    for (const event of await readListsToTakeAlong(pubkey)) {
      if (signal.aborted) return false;
      const key = `${event.id} ${urls}`;
      if (taken.has(key)) continue;
      await client.publishEvent(urls, event).then(
        () => taken.add(key),
        () => {
          isComplete = false;
        },
      );
    }
    // Meanwhile the account may have moved once more.
    if (!isComplete || `${storage.getRelaysAwaitingLists(pubkey)}` !== `${urls}`) return false;
    storage.setRelaysAwaitingLists(pubkey, []);
    return true;
  }

  /**
   * A new device looks for the lists where the account writes now. What relays refuse, as too much at once, is sent
   * again; what is left when the page closes goes at the next start.
   */
  async function takeListsAlong(pubkey: string, signal: AbortSignal): Promise<void> {
    const taken = new Set<string>();
    const take = () => takeLeftListsAlong(pubkey, taken, signal);
    for (let waitMs = RETRY_AFTER_MS; waitMs < KNOWN_FOR_MS && !signal.aborted; waitMs *= 2) {
      if (await runInTurn(`take lists along ${pubkey}`, take)) return;
      do await untilOnline(waitMs, signal);
      while (!navigator.onLine && !signal.aborted);
    }
  }

  const inAllTabs =
    <More extends unknown[]>(update: (event: NostrEvent, ...more: More) => Promise<void>) =>
    async (event: NostrEvent, ...more: More): Promise<void> => {
      await update(event, ...more);
      channel.postMessage(event.pubkey);
    };
  channel.addEventListener("message", ({ data: pubkey }) => {
    if (pubkey === owner) fireAndForget(() => showStored(pubkey, loading.signal));
  });

  const updates: Omit<OwnListUpdates, "updateNotificationsSeenAt"> = {
    updateRelayListEvent: inAllTabs(async (event) => {
      const before = [parseRelayList(await database.getReplaceableEvent(event.pubkey, RelayListKind))];
      const { relayList: shown } = store.get();
      // A question that still waits for a silent relay may have stored the new list already.
      if (shown && event.pubkey === owner) before.push(shown);
      const newest = await client.updateRelayListCache(event);
      showRelayList(event.pubkey, newest);
      const wanted = listWriteRelays(parseRelayList(newest));
      const awaiting = storage.getRelaysAwaitingLists(event.pubkey);
      const urls = wanted.filter(
        (url) =>
          awaiting.includes(url) ||
          before.map(listWriteRelays).some(
            // One that is left may have been the only one with a list.
            (known) => !known.includes(url) || known.some((other) => !wanted.includes(other)),
          ),
      );
      storage.setRelaysAwaitingLists(event.pubkey, urls);
      if (urls.length === 0 || event.pubkey !== owner) return;
      // Whoever hears that the relays are saved goes on with another device, which looks for the lists there.
      await withTimeLimit(takeListsAlong(event.pubkey, loading.signal), TAKING_ALONG_LIMIT_MS).catch(
        () => {},
      );
    }),
    updateProfileEvent: inAllTabs(async (event) => {
      const newest = await database.putReplaceableEvent(event);
      await client.updateProfileEventCache(newest);
      show(newest);
    }),
    updateFollowListEvent: inAllTabs(async (event) => {
      if (!(await keep(event))) return;
      show(event);
      await client.updateFollowListCache(event);
    }),
    updateMuteListEvent: inAllTabs(keepPrivateTags),
    updatePinnedUsersEvent: inAllTabs(keepPrivateTags),
    updateBookmarkListEvent: inAllTabs(keepAndShow),
    updateFavoriteRelaysEvent: inAllTabs(keepAndShow),
    updateUserEmojiListEvent: inAllTabs(keepAndShow),
    updatePinListEvent: inAllTabs(keepAndShow),
  };

  return {
    updates,
    get: store.get,
    listen: store.listen,
    notificationsSeen,

    /** Waits for what the database has of the current account. */
    untilStoredShown: (): Promise<void> => storedShown,
    /** Takes genuine lists that were found by the way. */
    showFound: (events: NostrEvent[]): void => events.forEach(show),

    /** Forgets the lists of the former account and loads those of this one. */
    setOwner(pubkey: string | null): void {
      loading.abort();
      loading = new AbortController();
      owner = pubkey;
      store.set(NOTHING);
      notificationsSeen.set(NOTHING_SEEN);
      if (!pubkey) return;
      load(pubkey, loading.signal).catch((error: unknown) =>
        console.error("[accounts] the own lists could not be loaded:", error),
      );
    },

    /** Marks the notifications of now as seen by the current account; gives the time in seconds. */
    setNotificationsSeen(pubkey: string): number {
      const now = getNowSeconds();
      storage.setLastReadNotificationTime(pubkey, now);
      if (pubkey === owner) notificationsSeen.set({ notificationsSeenAt: now });
      return now;
    },
  };
}
