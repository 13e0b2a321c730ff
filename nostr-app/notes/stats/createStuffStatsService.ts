import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { LiveEvent } from "nostr-tools/kinds";
import type { ClientService } from "../../services/client/clientService.ts";
import { getNoteBech32Id } from "../../services/events/bech32Ids.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import type { EventServices } from "../../services/events/eventServices.ts";
import { getTagValues, isProtectedEvent } from "../../services/events/tags.ts";
import { parseZapReceipt } from "../../services/events/zapReceipt.ts";
import { getReceiptTag } from "../../services/events/zapRequest.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { resolveStuff, type Stuff } from "../../services/threads/stuff.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { createSharedQuestions } from "./sharedQuestions.ts";
import { createListedFilters, createStatsFilters } from "./statsRequest.ts";
import {
  dropLike,
  dropZapsToOthers,
  type Filing,
  fileZap,
  isZapReceipt,
  readFiling,
  type StuffStats,
} from "./stuffStats.ts";

const MAX_RECORDS = 2000;
const MAX_RELAYS = 5;
/** Answers to a popular note come one by one. What came together is drawn together. */
const GATHER_FOR_MS = 50;

export interface StuffStatsDeps {
  client: Pick<
    ClientService,
    "fetchEvents" | "fetchProfile" | "fetchRelayList" | "getSeenEventRelayUrls" | "isChosenRelay"
  >;
  validateZapReceipt: EventServices["validateZapReceipt"];
}

interface Answer {
  events: NostrEvent[];
  /** A relay that stayed silent may have more, of any date. */
  isWhole: boolean;
}

const getNowSeconds = () => Math.floor(Date.now() / 1000);

/** Who may get the money for an event: its author, whom the author shares it with, and the hosts of a live stream. */
const listPayees = (event: NostrEvent): string[] => [
  getEventAuthor(event),
  ...getTagValues(event, "zap"),
  ...(event.kind === LiveEvent ? getTagValues(event, "p") : []),
];

/** Who liked, reposted and zapped what, as far as this page has heard. */
export function createStuffStatsService({ client, validateZapReceipt }: StuffStatsDeps) {
  const records = new BoundedMap<string, StuffStats>({ maxSize: MAX_RECORDS });
  /** By the keys of the events that were asked about. */
  const payees = new BoundedMap<string, string[]>({ maxSize: MAX_RECORDS });
  const subscribers = new Map<string, Set<() => void>>();
  const changedKeys = new Set<string>();
  const receive = (event: NostrEvent) => fileEvents([event]).forEach(notifySoon);
  const sharedQuestions = createSharedQuestions(client, receive);

  function notify(stuffKey: string): void {
    for (const callback of subscribers.get(stuffKey) ?? []) callback();
  }

  function notifySoon(stuffKey: string): void {
    if (changedKeys.size === 0) {
      setTimeout(() => {
        const keys = [...changedKeys];
        changedKeys.clear();
        keys.forEach(notify);
      }, GATHER_FOR_MS);
    }
    changedKeys.add(stuffKey);
  }

  /** Whether that was new. */
  function file({ stuffKey, change }: Filing): boolean {
    const changed = change(records.get(stuffKey) ?? {});
    if (changed) records.set(stuffKey, changed);
    return changed !== undefined;
  }

  async function fileZapReceipt(receipt: NostrEvent): Promise<void> {
    const zap = parseZapReceipt(receipt);
    const stuffKey = getReceiptTag(receipt, "a")?.[1] || zap?.originalEventId;
    if (!zap?.senderPubkey || !stuffKey || !(zap.amount > 0)) return;
    // Anybody's own Lightning server can sign what it likes about others' notes.
    const isForOthers = () => payees.get(stuffKey)?.includes(zap.recipientPubkey) === false;
    if (isForOthers() || records.get(stuffKey)?.zapPrSet?.has(zap.invoice)) return;
    if (!(await validateZapReceipt(receipt)) || isForOthers()) return;
    const { senderPubkey: pubkey, recipientPubkey: recipient, invoice: pr, amount, comment } = zap;
    const { created_at } = receipt;
    const eventId = getNoteBech32Id(receipt);
    const change = fileZap({ pr, eventId, pubkey, recipient, amount, comment, created_at });
    if (file({ stuffKey, change })) notify(stuffKey);
  }

  /** Gives the keys of what has changed. */
  function fileEvents(events: NostrEvent[]): Set<string> {
    const keys = new Set<string>();
    for (const event of events) {
      if (isZapReceipt(event)) void fileZapReceipt(event);
      const filing = readFiling(event);
      if (filing && file(filing)) keys.add(filing.stuffKey);
    }
    return keys;
  }

  /** Where the author of an event takes answers, and whether they take money. */
  async function findAuthor(event: NostrEvent | undefined) {
    if (!event) return { read: [], takesZaps: false };
    const stuffKey = getEventKey(event);
    payees.set(stuffKey, listPayees(event));
    // Notifications bring receipts before anybody has seen their note.
    if (file({ stuffKey, change: dropZapsToOthers(listPayees(event)) })) notifySoon(stuffKey);
    const author = getEventAuthor(event);
    const [{ read }, profile] = await Promise.all([
      client.fetchRelayList(author),
      client.fetchProfile(author).catch(() => null),
    ]);
    return { read, takesZaps: Boolean(profile?.lightningAddress) };
  }

  function chooseRelays(event: NostrEvent | undefined, authorUrls: string[]): string[] {
    const urls = dedupeRelayUrls(MAX_RELAYS, authorUrls, getDefaultRelayUrls());
    const seenOn = event ? client.getSeenEventRelayUrls(event.id) : [];
    // Nothing else brings a protected event's answers to other relays.
    if (event && isProtectedEvent(event)) return dedupeRelayUrls(urls, seenOn);
    return dedupeRelayUrls(MAX_RELAYS, urls, seenOn);
  }

  /**
   * Only relays that the reader has chosen are asked for the reader's own part: others would learn who looks at the note.
   * Gives nothing as long as only these have answered: they needn't know what others have done.
   */
  async function askApart(
    urls: string[],
    filters: Filter[],
    ask: (urls: string[], filters: Filter[]) => Promise<Answer | undefined>,
  ): Promise<Answer | undefined> {
    const isOwnPart = ({ authors, "#P": senders }: Filter) => Boolean(authors ?? senders);
    const ownPart = filters.filter(isOwnPart);
    const chosen = urls.filter(client.isChosenRelay);
    const [answer, own = { events: [], isWhole: ownPart.length === 0 }] = await Promise.all([
      ask(
        urls,
        filters.filter((filter) => !isOwnPart(filter)),
      ),
      ownPart.length > 0 ? ask(chosen.length > 0 ? chosen : getDefaultRelayUrls(), ownPart) : undefined,
    ]);
    return answer && { events: [...answer.events, ...own.events], isWhole: answer.isWhole && own.isWhole };
  }

  /** Asks for all, or for what is new since the same was asked last. `ask` gives nothing when no relay has answered. */
  async function refresh(
    stuffKey: string,
    question: string,
    filters: Filter[],
    ask: (filters: Filter[]) => Promise<Answer | undefined>,
  ): Promise<boolean> {
    const since = records.get(stuffKey)?.newestDates?.get(question);
    const answer = await ask(since === undefined ? filters : filters.map((filter) => ({ ...filter, since })));
    if (!answer) return false;
    const now = getNowSeconds();
    // The device's clock may be wrong, and so may that of any author.
    const dates = answer.events.map(({ created_at }) => created_at).filter((date) => date <= now);
    const newest = Math.max(since ?? -1, ...dates);
    const stats = records.get(stuffKey);
    const newestDates = new Map(stats?.newestDates);
    if (newest >= 0 && answer.isWhole) newestDates.set(question, newest);
    records.set(stuffKey, { ...stats, newestDates, updatedAt: now });
    return true;
  }

  const service = {
    /** Asks relays for all that was done with something. */
    async fetchStuffStats(stuff: Stuff, pubkey?: string | null): Promise<StuffStats> {
      const { event, stuffKey } = resolveStuff(stuff);
      const { read, takesZaps } = await findAuthor(event);
      const filters = createStatsFilters(stuff, { pubkey: pubkey ?? undefined, takesZaps });
      const ask = async (urls: string[], asked: Filter[]) => {
        const answered = new Set<string>();
        const onanswer = (url: string) => void answered.add(url);
        const events = await client.fetchEvents(urls, asked, { onevent: receive, onanswer });
        if (answered.size === 0) return undefined;
        return { events, isWhole: urls.every((url) => answered.has(url)) };
      };
      const isAnswered = await refresh(stuffKey, `all ${pubkey} ${takesZaps}`, filters, (newFilters) =>
        askApart(chooseRelays(event, read), newFilters, ask),
      );
      records.set(stuffKey, { ...records.get(stuffKey), isSilent: !isAnswered });
      // Also when it has brought nothing: now that is known.
      notify(stuffKey);
      return records.get(stuffKey) ?? {};
    },

    /** The same for one note among many: all that come into view together share their questions. Gives whether a relay has answered. */
    async fetchListedStats(event: NostrEvent, pubkey: string | null): Promise<boolean> {
      const { read, takesZaps } = await findAuthor(event);
      const filters = createListedFilters(event, { pubkey: pubkey ?? undefined, takesZaps });
      const ask = async (urls: string[], asked: Filter[]) => {
        const answers = await Promise.all(urls.map((url) => sharedQuestions.load({ url, filters: asked })));
        const known = answers.filter((events) => events !== undefined);
        if (known.length === 0) return undefined;
        return { events: known.flat(), isWhole: known.length === answers.length };
      };
      return refresh(getEventKey(event), `listed ${pubkey} ${takesZaps}`, filters, (newFilters) =>
        askApart(chooseRelays(event, read), newFilters, ask),
      );
    },

    subscribeStuffStats(stuffKey: string, callback: () => void): () => void {
      const callbacks = subscribers.get(stuffKey) ?? new Set();
      subscribers.set(stuffKey, callbacks.add(callback));
      return () => {
        callbacks.delete(callback);
        if (callbacks.size === 0 && subscribers.get(stuffKey) === callbacks) subscribers.delete(stuffKey);
      };
    },

    getStuffStats: (stuffKey: string): StuffStats | undefined => records.get(stuffKey),

    /** Takes reactions, reposts and zap receipts from wherever they come; others are left alone. */
    updateStuffStatsByEvents(events: NostrEvent[]): void {
      fileEvents(events).forEach(notify);
    },

    /** Takes back what a reaction has added; others are left alone. */
    forgetReaction(event: NostrEvent): void {
      const filing = readFiling(event);
      if (filing && file({ ...filing, change: dropLike(event.id) })) notify(filing.stuffKey);
    },

    /** Gives the key when the zap was new: of each invoice only the first one counts. */
    addZap(
      pubkey: string,
      stuffKey: string,
      pr: string,
      amount: number,
      comment?: string,
      created_at = getNowSeconds(),
      isNotified = true,
      eventId?: string,
    ): string | undefined {
      const zap = { pr, eventId, pubkey, amount, comment, created_at };
      if (!file({ stuffKey, change: fileZap(zap) })) return undefined;
      if (isNotified) notify(stuffKey);
      return stuffKey;
    },
  };
  return service;
}
