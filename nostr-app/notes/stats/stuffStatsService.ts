import type { NostrEvent } from "nostr-tools/core";
import { provideAccountServices } from "../../accounts/accountServices.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import { getNoteBech32Id } from "../../services/events/bech32Ids.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { type EventServices, eventServices } from "../../services/events/eventServices.ts";
import { getFirstTagValue, isProtectedEvent } from "../../services/events/tags.ts";
import { parseZapReceipt } from "../../services/events/zapReceipt.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { clientService } from "../../services/singletons.ts";
import { resolveStuff, type Stuff } from "../../services/threads/stuff.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { createStatsFilters } from "./statsRequest.ts";
import { type Filing, fileZap, isZapReceipt, readFiling, type StuffStats } from "./stuffStats.ts";

const MAX_RECORDS = 2000;
const MAX_RELAYS = 5;

export interface StuffStatsDeps {
  client: Pick<ClientService, "fetchEvents" | "fetchProfile" | "fetchRelayList" | "getSeenEventRelayUrls">;
  validateZapReceipt: EventServices["validateZapReceipt"];
}

const getNowSeconds = () => Math.floor(Date.now() / 1000);

/** Who liked, reposted and zapped what, as far as this page has heard. */
export function createStuffStatsService({ client, validateZapReceipt }: StuffStatsDeps) {
  const records = new BoundedMap<string, StuffStats>({ maxSize: MAX_RECORDS });
  const subscribers = new Map<string, Set<() => void>>();
  /** The date of the newest event that completed queries have brought, by record and who asked. */
  const newestDates = new BoundedMap<string, number>({ maxSize: MAX_RECORDS });

  function notify(stuffKey: string): void {
    for (const callback of subscribers.get(stuffKey) ?? []) callback();
  }

  /** Whether that was new. */
  function file({ stuffKey, change }: Filing): boolean {
    const changed = change(records.get(stuffKey) ?? {});
    if (changed) records.set(stuffKey, changed);
    return changed !== undefined;
  }

  async function fileZapReceipt(receipt: NostrEvent): Promise<void> {
    const zap = parseZapReceipt(receipt);
    const stuffKey = getFirstTagValue(receipt, "a") || zap?.originalEventId;
    if (!zap?.senderPubkey || !stuffKey || !(zap.amount > 0)) return;
    if (records.get(stuffKey)?.zapPrSet?.has(zap.invoice)) return;
    if (!(await validateZapReceipt(receipt))) return;
    const { senderPubkey, invoice, amount, comment } = zap;
    const eventId = getNoteBech32Id(receipt);
    service.addZap(senderPubkey, stuffKey, invoice, amount, comment, receipt.created_at, true, eventId);
  }

  /** Where the author of an event takes answers, and whether they take money. */
  async function findAuthor(event: NostrEvent | undefined) {
    if (!event) return { read: [], takesZaps: false };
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

  const service = {
    /** Asks relays for all that was done, or for what is new since they were asked last. */
    async fetchStuffStats(stuff: Stuff, pubkey?: string | null): Promise<StuffStats> {
      const { event, stuffKey } = resolveStuff(stuff);
      const { read, takesZaps } = await findAuthor(event);
      const askedKey = `${pubkey ?? ""} ${stuffKey}`;
      const since = records.get(stuffKey)?.updatedAt === undefined ? undefined : newestDates.get(askedKey);
      let hasAnswer = false;
      const events = await client.fetchEvents(
        chooseRelays(event, read),
        createStatsFilters(stuff, { pubkey: pubkey ?? undefined, takesZaps }, since),
        {
          onevent: (received) => service.updateStuffStatsByEvents([received]),
          onanswer: () => {
            hasAnswer = true;
          },
        },
      );
      const now = getNowSeconds();
      if (hasAnswer) {
        // The device's clock may be wrong, and so may that of any author.
        const dates = events.map((received) => received.created_at).filter((date) => date <= now);
        const newest = Math.max(since ?? -1, ...dates);
        if (newest >= 0) newestDates.set(askedKey, newest);
        records.set(stuffKey, { ...records.get(stuffKey), updatedAt: now });
      }
      return records.get(stuffKey) ?? {};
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
      const changedKeys = new Set<string>();
      for (const event of events) {
        if (isZapReceipt(event)) void fileZapReceipt(event);
        const filing = readFiling(event);
        if (filing && file(filing)) changedKeys.add(filing.stuffKey);
      }
      changedKeys.forEach(notify);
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

export type StuffStatsService = ReturnType<typeof createStuffStatsService>;

export const stuffStatsService = createStuffStatsService({
  client: clientService,
  validateZapReceipt: (receipt) => eventServices.validateZapReceipt(receipt),
});
provideAccountServices({ updateStuffStatsByEvents: stuffStatsService.updateStuffStatsByEvents });
