import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { ShortTextNote } from "nostr-tools/kinds";
import type { ClientService } from "../client/clientService.ts";
import { READING_TIME_LIMIT_MS } from "../client/lookups/bigRelayEvents.ts";
import { followTimeline } from "../client/timelines/followTimeline.ts";
import { AdditionalKind } from "../constants/kinds.ts";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import { getEventKey, isReplaceableKind } from "../events/coordinates.ts";
import { isTooFarAhead } from "../events/eventOrder.ts";
import { getParentTag, isReplyNoteEvent } from "../events/references.ts";
import { isProtectedEvent } from "../events/tags.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../relays/relayUrls.ts";
import { resolveStuff, type Stuff } from "./stuff.ts";
import { createThreadRoots, type RootInfo, type ThreadRootDeps } from "./threadRoots.ts";
import { createThreadTree } from "./threadTree.ts";

const MAX_RELAYS = 5;
const DEFAULT_LIMIT = 100;
/** Who comes back within this time finds the thread still open. */
const CLOSE_DELAY_MS = 2000;
const NOTHING_OLDER = Number.NEGATIVE_INFINITY;
const COMMENT_KINDS = [AdditionalKind.COMMENT, AdditionalKind.VOICE_COMMENT];

interface OpenThread {
  /** Ready once the first load is complete. */
  promise: Promise<{ closer: () => void; timelineKey: string }>;
  /** Screens that show it. */
  count: number;
  /** Seconds; the next older page starts below, for all screens. */
  until: number;
  /** The same for relays that have answered while the last page was on its way. */
  lateUntil: number;
}

export interface ThreadServiceDeps extends ThreadRootDeps {
  client: Pick<
    ClientService,
    | "fetchEvent"
    | "getEventHint"
    | "getEventHints"
    | "fetchRelayList"
    | "getSeenEventRelayUrls"
    | "trackEventExternalSeenOn"
    | "getEventsFromIndexed"
    | "addEventToCache"
    | "subscribeTimeline"
    | "loadMoreTimeline"
  >;
  database: Pick<IndexedDbService, "getEventsByIds" | "putEvents">;
}

export type ThreadService = ReturnType<typeof createThreadService>;

/**
 * Comments name the root of their thread in a capital tag. Many relays don't know such tags: there the small one at least
 * finds those that answer the root itself.
 */
function createFilters({ type, id }: RootInfo, event: NostrEvent | undefined): Filter[] {
  if (type === "I") {
    return [
      { "#i": [id], kinds: COMMENT_KINDS },
      { "#I": [id], kinds: COMMENT_KINDS },
    ];
  }
  if (type === "A") {
    return [
      { "#a": [id], kinds: [ShortTextNote, ...COMMENT_KINDS] },
      { "#A": [id], kinds: COMMENT_KINDS },
    ];
  }
  // Notes are answered by notes. A note itself can answer anything.
  const isNote = event?.id === id && event.kind === ShortTextNote;
  if (isNote) return [{ "#e": [id], kinds: [ShortTextNote] }];
  return [
    { "#e": [id], kinds: [ShortTextNote, ...COMMENT_KINDS] },
    { "#E": [id], kinds: COMMENT_KINDS },
  ];
}

/** Seconds. Nobody answers what isn't written yet. */
function getFirstReplyTime(stuff: Stuff): number {
  const { event } = resolveStuff(stuff);
  return event && !isReplaceableKind(event.kind) ? event.created_at : 0;
}

/** The replies of every thread that somebody looks at: loaded once, live, and shared by all screens. */
export function createThreadService(deps: ThreadServiceDeps) {
  const { client, database } = deps;
  const { parseRootInfo, forgetGuess } = createThreadRoots(deps);
  const { file, isFiled, ...tree } = createThreadTree();
  const subscriptions = new Map<string, OpenThread>();

  async function persist(events: NostrEvent[]): Promise<void> {
    const records = events.map((event) => ({ event, relays: client.getEventHints(event.id) }));
    await database
      .putEvents(records)
      .catch((error: unknown) => console.error("Failed to persist thread replies:", error));
  }

  /** Files the replies among these events, from wherever they came. */
  async function addRepliesToThread(events: NostrEvent[], isPersisted = true): Promise<void> {
    const replies = new Map<string, string>();
    const repeatedKeys: string[] = [];
    const newEvents: NostrEvent[] = [];
    for (const event of events) {
      client.addEventToCache(event);
      if (!isReplyNoteEvent(event) || isTooFarAhead(event)) continue;
      const key = getEventKey(event);
      if (isFiled(key) || replies.has(key)) {
        repeatedKeys.push(key);
        continue;
      }
      newEvents.push(event);
      const parentKey = getParentTag(event)?.tag[1];
      if (parentKey) replies.set(key, parentKey);
    }
    file([...replies], repeatedKeys);
    if (isPersisted && newEvents.length > 0) await persist(newEvents);
  }

  async function listRelays(root: RootInfo, event: NostrEvent | undefined): Promise<string[]> {
    const { read } = root.logicalPubkey
      ? await client.fetchRelayList(root.logicalPubkey, READING_TIME_LIMIT_MS)
      : { read: [] };
    const urls = dedupeRelayUrls(MAX_RELAYS, read, getDefaultRelayUrls());
    const seenUrls = event ? client.getSeenEventRelayUrls(event.id) : [];
    // Only there can replies to a protected event be.
    const withSeen =
      event && isProtectedEvent(event)
        ? dedupeRelayUrls(urls, seenUrls)
        : dedupeRelayUrls(MAX_RELAYS, urls, seenUrls);
    return dedupeRelayUrls(withSeen, root.relay ? [root.relay] : []);
  }

  async function showStored(root: RootInfo, filters: Filter[]): Promise<void> {
    const [records, ...lists] = await Promise.all([
      database.getEventsByIds(tree.getDescendantReplyIds(root.id)),
      ...filters.map(client.getEventsFromIndexed),
    ]);
    for (const { event, relays } of records) client.trackEventExternalSeenOn(event.id, relays);
    addRepliesToThread([...records.map(({ event }) => event), ...lists.flat()], false);
  }

  async function openThread(
    root: RootInfo,
    event: NostrEvent | undefined,
    limit: number,
    raiseUntil: (until: number) => void,
  ): Promise<{ closer: () => void; timelineKey: string }> {
    const filters = createFilters(root, event);
    const [urls] = await Promise.all([listRelays(root, event), showStored(root, filters)]);
    let markComplete = () => {};
    const complete = new Promise<void>((resolve) => {
      markComplete = resolve;
    });
    const left = new AbortController();
    const { timelineKey } = await followTimeline(
      client,
      filters.map((filter) => ({ urls, filter: { ...filter, limit } })),
      {
        onNew: (reply) => void addRepliesToThread([reply], false),
        onGap: (completeFrom) => raiseUntil(completeFrom - 1),
        beginList(events, isDone) {
          addRepliesToThread(events, false);
          if (!isDone) return;
          const oldest = events.at(-1);
          raiseUntil(oldest ? oldest.created_at - 1 : Math.floor(Date.now() / 1000));
          markComplete();
        },
        joinList: (events) => void addRepliesToThread(events, false),
      },
      { signal: left.signal, area: "thread", needSaveToDb: true },
    );
    await complete;
    return { timelineKey, closer: () => left.abort() };
  }

  async function findOpenThread(stuff: Stuff): Promise<OpenThread | undefined> {
    const root = await parseRootInfo(stuff);
    return root && subscriptions.get(root.id);
  }

  return {
    ...tree,
    parseRootInfo,
    resolveStuff,
    addRepliesToThread,

    /** Loads the replies and follows new ones, until `unsubscribe`. Ready once the first load is complete. */
    async subscribe(stuff: Stuff, limit = DEFAULT_LIMIT): Promise<void> {
      const root = await parseRootInfo(stuff);
      if (!root) return;
      const open = subscriptions.get(root.id);
      if (open) {
        open.count += 1;
        return;
      }
      const thread: OpenThread = {
        count: 1,
        until: NOTHING_OLDER,
        lateUntil: NOTHING_OLDER,
        promise: openThread(root, resolveStuff(stuff).event, limit, (until) => {
          thread.until = Math.max(thread.until, until);
          thread.lateUntil = Math.max(thread.lateUntil, until);
        }),
      };
      subscriptions.set(root.id, thread);
      try {
        await thread.promise;
      } catch (error) {
        // Whoever asks next begins anew.
        if (subscriptions.get(root.id) === thread) subscriptions.delete(root.id);
        throw error;
      }
    },

    async unsubscribe(stuff: Stuff): Promise<void> {
      const root = await parseRootInfo(stuff);
      const open = root && subscriptions.get(root.id);
      if (root && open) {
        await new Promise((resolve) => setTimeout(resolve, CLOSE_DELAY_MS));
        open.count -= 1;
        if (open.count > 0 || subscriptions.get(root.id) !== open) return;
        subscriptions.delete(root.id);
        open.promise.then(({ closer }) => closer()).catch(() => {});
      }
      await forgetGuess(stuff);
    },

    /** Whether there may be older replies than those that were loaded. */
    async hasMore(stuff: Stuff): Promise<boolean> {
      const open = await findOpenThread(stuff);
      return open !== undefined && open.until >= getFirstReplyTime(stuff);
    },

    /** Loads older replies. Says whether there may be more; fails when no relay could be asked. */
    async loadMore(stuff: Stuff, limit = DEFAULT_LIMIT): Promise<boolean> {
      const open = await findOpenThread(stuff);
      if (!open) return false;
      const { timelineKey } = await open.promise;
      const firstReplyTime = getFirstReplyTime(stuff);
      if (open.until < firstReplyTime) return false;
      open.lateUntil = NOTHING_OLDER;
      const events = await client.loadMoreTimeline(timelineKey, open.until, limit);
      addRepliesToThread(events);
      const oldest = events.at(-1);
      open.until = Math.max(open.lateUntil, oldest ? oldest.created_at - 1 : NOTHING_OLDER);
      return open.until >= firstReplyTime;
    },
  };
}
