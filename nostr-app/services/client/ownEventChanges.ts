import type { NostrEvent } from "nostr-tools/core";
import { RelayList } from "nostr-tools/kinds";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import { compareEvents } from "../events/eventOrder.ts";
import { listWriteRelays } from "../events/relayList.ts";
import { runInTurn } from "../util/runInTurn.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";
import { confirmLoss } from "./confirmLoss.ts";
import type { AuthorEvents } from "./lookups/authorEvents.ts";
import type { BigRelayEvents } from "./lookups/bigRelayEvents.ts";
import { ignoreNoAnswer, NoAnswerError, type Question } from "./lookups/lookUp.ts";
import { type ReplaceableKey, toCoordinate } from "./lookups/replaceableKeys.ts";
import { type ChangeSteps, SimultaneousChanges } from "./simultaneousChanges.ts";

/** So long a change waits for each relay; after that, for one of the account's own. */
const REFRESH_TIME_LIMIT_MS = 3000;
/** So long a stored copy that was found on a relay counts as the newest one, unless a relay has a newer one. */
const RECENT_MS = 24 * 60 * 60_000;

/** So long after a change the next one waits for no slow relay again: people follow several others in a row. */
const IN_A_ROW_MS = 60_000;
/** So long after a change it counts what other devices have written meanwhile: slow relays tell of it late. */
const WATCHED_FOR_MS = 10_000;
/** Some relays keep each answer for a second, and say nothing of a version that is refused for one of the same second. */
const ASKED_AGAIN_AFTER_MS = 2000;

export interface OwnEventChange<T> extends ReplaceableKey, ChangeSteps<T> {
  /** Milliseconds in which the slowest relay can tell of a newer version than the stored one. */
  patienceMs?: number;
  /** Nobody has pressed for it: nobody is asked, and without a clear answer nothing is changed. */
  isUnattended?: boolean;
  /** `change` itself asks the user before a first version is begun. */
  confirmsFirst?: boolean;
  /** Nothing of what is there is kept, so a silent relay costs nothing. */
  replacesAll?: boolean;
}

interface Newest {
  event: NostrEvent | null;
  /** False when a relay that has not answered may hold more than this. */
  isSure: boolean;
}

type Watch = Pick<Question, "listening" | "onversion">;

interface OwnEventChangeDeps
  extends Pick<AuthorEvents, "askRelaysOfAuthor">,
    Pick<
      BigRelayEvents,
      "fetchRelayList" | "fetchReplaceableEventsFromBigRelays" | "replaceableEventFromBigRelaysDataloader"
    > {
  database: Pick<IndexedDbService, "getReplaceableEvent" | "getReplaceableEventAge">;
  isNewAccount: (pubkey: string) => boolean;
}

export function createOwnEventChanges(deps: OwnEventChangeDeps) {
  const { askRelaysOfAuthor, fetchRelayList, fetchReplaceableEventsFromBigRelays, database } = deps;
  /** When this page has last written an event, by its coordinate. */
  const savedAtMs = new Map<string, number>();

  /** The lists that this page has changed just now. */
  const watched = new Map<string, { changes: SimultaneousChanges; listening: AbortController }>();

  const isInARow = (key: ReplaceableKey) =>
    Math.abs(Date.now() - (savedAtMs.get(toCoordinate(key)) ?? 0)) < IN_A_ROW_MS;

  async function isOld({ pubkey, kind, d }: ReplaceableKey): Promise<boolean> {
    return ((await database.getReplaceableEventAge(pubkey, kind, d)) ?? 0) > RECENT_MS;
  }

  /** Who has moved to other relays lately has the newest lists only there. */
  async function refreshRelayList(pubkey: string): Promise<void> {
    const key = { pubkey, kind: RelayList };
    if (await isOld(key)) await deps.replaceableEventFromBigRelaysDataloader.load(key).catch(ignoreNoAnswer);
  }

  /**
   * The stored copy may be days old, and would replace what other devices have written since. So it counts only once a
   * relay that the account writes to has answered, or all are done: the look-up ends by itself. An old one must be found
   * there, too: an empty relay doesn't know how old it is.
   */
  async function refresh(
    key: ReplaceableKey,
    stored: NostrEvent,
    patienceMs: number,
    watch?: Watch,
  ): Promise<Newest> {
    const write = listWriteRelays(await fetchRelayList(key.pubkey));
    let isConfirmed = !(await isOld(key));
    let newest = stored;
    const answered = new Set<string>();
    let tellEnough = () => {};
    const enough = new Promise<void>((resolve) => {
      tellEnough = resolve;
    });
    const check = () => isConfirmed && write.some((url) => answered.has(url)) && tellEnough();
    const asking = askRelaysOfAuthor(key.pubkey, [key], {
      ...watch,
      isThorough: true,
      onfound: (event) => {
        if (compareEvents(event, newest) > 0) newest = event;
        if (compareEvents(event, stored) >= 0) isConfirmed = true;
        check();
      },
      onanswer: (url) => {
        answered.add(url);
        check();
      },
    });
    const done = asking.then((events) => events.get(toCoordinate(key)));
    await withTimeLimit(done, patienceMs)
      .catch(() => Promise.race([done, enough]))
      .catch(() => {});
    if (!isConfirmed && answered.size === 0) throw new NoAnswerError();
    return { event: newest, isSure: isConfirmed || write.every((url) => answered.has(url)) };
  }

  /** A new list would replace one that only could not be found, so the relays that would have it must say so. */
  async function find(key: ReplaceableKey, watch?: Watch): Promise<Newest> {
    const answered = new Set<string>();
    const events = await askRelaysOfAuthor(key.pubkey, [key], {
      ...watch,
      isThorough: true,
      onanswer: (url) => answered.add(url),
    });
    const event = await events.get(toCoordinate(key));
    if (event) return { event, isSure: true };
    const [relayList] = await fetchReplaceableEventsFromBigRelays([key.pubkey], RelayList);
    // As long as the relay list itself is unknown, nobody knows who would have this one.
    if (relayList === undefined) throw new NoAnswerError();
    const write = listWriteRelays(await fetchRelayList(key.pubkey));
    if (!write.some((url) => answered.has(url))) throw new NoAnswerError();
    return {
      event: null,
      isSure: write.every((url) => answered.has(url)) || deps.isNewAccount(key.pubkey),
    };
  }

  const getTurn = ({ pubkey, kind }: ReplaceableKey) => `change ${pubkey} ${kind}`;

  /** Listens to what other devices write until some time after the change. */
  function watchOthers(key: ReplaceableKey) {
    const coordinate = toCoordinate(key);
    const former = watched.get(coordinate);
    const changes = former?.changes ?? new SimultaneousChanges();
    const listening = new AbortController();
    watched.set(coordinate, { changes, listening });
    const end = () => {
      listening.abort();
      if (watched.get(coordinate)?.listening === listening) watched.delete(coordinate);
    };
    const onversion = (event: NostrEvent) => {
      changes.hear(event);
      joinOverlooked(key, changes);
    };
    const askAgain = () => {
      if (listening.signal.aborted || changes.isEmpty) return;
      askRelaysOfAuthor(key.pubkey, [key], { isThorough: true, onversion })
        .then((events) => events.get(coordinate))
        .catch(ignoreNoAnswer);
    };
    return {
      changes,
      watch: { listening: listening.signal, onversion },
      endSoon(): void {
        former?.listening.abort();
        setTimeout(end, WATCHED_FOR_MS);
        setTimeout(askAgain, ASKED_AGAIN_AFTER_MS);
        joinOverlooked(key, changes);
      },
    };
  }

  /** Makes the last changes once more in a version of another device that they have overlooked. */
  function joinOverlooked(key: ReplaceableKey, changes: SimultaneousChanges): void {
    if (!changes.findOverlooked()) return;
    const step = async () => {
      const overlooked = changes.findOverlooked();
      if (!overlooked) return;
      changes.forget(overlooked.changes);
      const readStored = () => database.getReplaceableEvent(key.pubkey, key.kind, key.d);
      let base = overlooked.newest;
      for (const { change, save, repeatCount } of overlooked.changes) {
        const draft = await change(base);
        if (!draft) continue;
        const newest = (await readStored()) ?? base;
        const created_at = Math.max(draft.created_at, base.created_at + 1, newest.created_at + 1);
        await changes.write({ ...draft, created_at }, { change, save, base, repeatCount: repeatCount + 1 });
        base = (await readStored()) ?? base;
      }
    };
    runInTurn(getTurn(key), step).catch((error: unknown) =>
      console.error("[lists] what another device has changed at the same time could not be joined:", error),
    );
  }

  return {
    /** For who says "there is none" to the user. Fails when no relay that would have it has answered. */
    async findOwnEvent(key: ReplaceableKey): Promise<Newest> {
      const stored = await database.getReplaceableEvent(key.pubkey, key.kind, key.d);
      return stored ? refresh(key, stored, REFRESH_TIME_LIMIT_MS) : find(key);
    },

    /**
     * Changes a list or profile of an own account without undoing what another device has written. One change at a
     * time, across tabs. Where a silent relay may hold more than is known the user is asked first.
     */
    changeOwnEvent<T>({
      change,
      save,
      patienceMs = REFRESH_TIME_LIMIT_MS,
      isUnattended = false,
      confirmsFirst = false,
      replacesAll = false,
      ...key
    }: OwnEventChange<T>): Promise<T | undefined> {
      return runInTurn(getTurn(key), async () => {
        await refreshRelayList(key.pubkey);
        const stored = await database.getReplaceableEvent(key.pubkey, key.kind, key.d);
        const { changes, watch, endSoon } = watchOthers(key);
        const question = replacesAll ? {} : watch;
        try {
          const finding = stored
            ? refresh(key, stored, isInARow(key) ? 0 : patienceMs, question)
            : find(key, question);
          const { event, isSure } = replacesAll
            ? { event: stored ?? null, ...(await finding.catch(ignoreNoAnswer)), isSure: true }
            : await finding;
          if (!isSure && isUnattended) return undefined;
          const draft = await change(event);
          if (!draft) return undefined;
          if (!isSure && (event || !confirmsFirst)) await confirmLoss(key.kind);
          // Relays drop a version that is not newer than theirs, and another device's clock may run ahead.
          const created_at = Math.max(draft.created_at, event ? event.created_at + 1 : 0);
          const saved = await changes.write(
            { ...draft, created_at },
            { change, save, base: event, repeatCount: 0 },
          );
          savedAtMs.set(toCoordinate(key), Date.now());
          return saved;
        } finally {
          endSoon();
        }
      });
    },
  };
}
