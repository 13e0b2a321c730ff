import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { RelayList } from "nostr-tools/kinds";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import { compareEvents } from "../events/eventOrder.ts";
import { runInTurn } from "../util/runInTurn.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";
import type { AuthorEvents } from "./lookups/authorEvents.ts";
import type { BigRelayEvents } from "./lookups/bigRelayEvents.ts";
import { NoAnswerError } from "./lookups/lookUp.ts";
import { type ReplaceableKey, toCoordinate } from "./lookups/replaceableKeys.ts";

/** So long a change waits for each relay; after that, for one of the account's own. */
const REFRESH_TIME_LIMIT_MS = 3000;

export interface OwnEventChange<T> extends ReplaceableKey {
  /** Milliseconds in which the slowest relay can tell of a newer version than the stored one. */
  patienceMs?: number;
  /**
   * Gets the newest version, or null when there is none. Gives a draft that keeps all that it does not mean to change,
   * or nothing when nothing is to change.
   */
  change: (event: NostrEvent | null) => EventTemplate | undefined | Promise<EventTemplate | undefined>;
  /** Publishes the draft and stores what was published. */
  save: (draft: EventTemplate) => T | Promise<T>;
}

interface OwnEventChangeDeps
  extends Pick<AuthorEvents, "askRelaysOfAuthor">,
    Pick<BigRelayEvents, "fetchRelayList" | "fetchReplaceableEventsFromBigRelays"> {
  database: Pick<IndexedDbService, "getReplaceableEvent">;
}

export function createOwnEventChanges(deps: OwnEventChangeDeps) {
  const { askRelaysOfAuthor, fetchRelayList, fetchReplaceableEventsFromBigRelays, database } = deps;

  /**
   * The stored copy may be days old, and would replace what other devices have written since. So it counts only once a
   * relay that the account writes to has answered, or all are done: the look-up ends by itself.
   */
  async function refresh(key: ReplaceableKey, stored: NostrEvent, patienceMs: number): Promise<NostrEvent> {
    const { write } = await fetchRelayList(key.pubkey);
    let newest = stored;
    let tellAnswered = () => {};
    const answered = new Promise<void>((resolve) => {
      tellAnswered = resolve;
    });
    const onfound = (event: NostrEvent) => {
      if (compareEvents(event, newest) > 0) newest = event;
    };
    const onanswer = (url: string) => write.includes(url) && tellAnswered();
    const asking = askRelaysOfAuthor(key.pubkey, [key], { isThorough: true, onfound, onanswer });
    const done = asking.then((events) => events.get(toCoordinate(key)));
    await withTimeLimit(done, patienceMs)
      .catch(() => Promise.race([done, answered]))
      .catch(() => {});
    return newest;
  }

  /**
   * A new list would replace one that only could not be found, so a relay that would have it must say that there is
   * none.
   */
  async function find(key: ReplaceableKey): Promise<NostrEvent | null> {
    const answered = new Set<string>();
    const events = await askRelaysOfAuthor(key.pubkey, [key], {
      isThorough: true,
      onanswer: (url) => answered.add(url),
    });
    const event = await events.get(toCoordinate(key));
    if (event) return event;
    const [relayList] = await fetchReplaceableEventsFromBigRelays([key.pubkey], RelayList);
    if (relayList === null) return null;
    // As long as the relay list itself is unknown, nobody knows who would have this one.
    const write = relayList ? (await fetchRelayList(key.pubkey)).write : [];
    if (!write.some((url) => answered.has(url))) throw new NoAnswerError();
    return null;
  }

  return {
    /**
     * Changes a list or profile of an own account without undoing what another device has written. One change at a
     * time, across tabs.
     */
    changeOwnEvent<T>({
      change,
      save,
      patienceMs = REFRESH_TIME_LIMIT_MS,
      ...key
    }: OwnEventChange<T>): Promise<T | undefined> {
      return runInTurn(`change ${key.pubkey} ${key.kind}`, async () => {
        const stored = await database.getReplaceableEvent(key.pubkey, key.kind, key.d);
        const draft = await change(stored ? await refresh(key, stored, patienceMs) : await find(key));
        return draft && save(draft);
      });
    },
  };
}
