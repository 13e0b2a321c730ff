import { bytesToHex } from "@noble/hashes/utils.js";
import type { NostrEvent } from "nostr-tools/core";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { DM_SYNC_LOOKBACK } from "../../services/constants/limits.ts";
import { sortEventsNewestFirst } from "../../services/events/eventOrder.ts";
import type { Engine, EngineRun } from "./engineState.ts";
import type { Receiving } from "./receiving.ts";

const PAGE_SIZE = 1000;
const MIN_PAGE_SIZE = 50;

/** A stretch of time, in seconds; both ends belong to it. */
interface Stretch {
  since?: number;
  until?: number;
}

export type HistorySync = ReturnType<typeof createHistorySync>;

/**
 * Fetches what the relays hold of an account's messages. Each relay is asked by itself and keeps its own place, so that
 * one that was down has its turn later.
 */
export function createHistorySync({ client, storage, listeners }: Engine, receiving: Receiving) {
  /** Of relays that a slow line leads to: a whole page must come before the relay counts as silent. */
  const pageSizes = new Map<string, number>();

  /** A key that came meanwhile has the history begin anew: an older run must not write where it stands. */
  function assertCurrent(run: EngineRun): void {
    run.signal.throwIfAborted();
    const current = storage.getEncryptionKeyPrivkey(run.account)?.toLowerCase();
    if (current !== bytesToHex(run.keypair.privkey)) {
      throw new Error("The key for private messages has changed");
    }
  }

  /** Goes from page to page into the past. False when the relay has fallen silent before the end. */
  async function walk(
    run: EngineRun,
    relayUrl: string,
    { since, until }: Stretch,
    processPage: (giftWraps: NostrEvent[]) => Promise<void>,
    onPage: (nextUntil: number) => void = () => {},
  ): Promise<boolean> {
    let lastPage = new Set<string>();
    let before = until;
    for (;;) {
      let isAnswer = false;
      const limit = pageSizes.get(relayUrl) ?? PAGE_SIZE;
      const filter = {
        kinds: [AdditionalKind.GIFT_WRAP],
        "#p": [run.account],
        limit,
        ...(since !== undefined && { since }),
        ...(before !== undefined && { until: before }),
      };
      const onanswer = () => {
        isAnswer = true;
      };
      const page = sortEventsNewestFirst(await client.query([relayUrl], filter, { onanswer }));
      run.signal.throwIfAborted();
      const oldest = page.at(-1);
      if (!oldest) return isAnswer;
      // A page may end amid a second. That second is over once nothing of it is new.
      const isKnown = page.every(({ id }) => lastPage.has(id));
      if (!isKnown) await processPage(page);
      assertCurrent(run);
      if (!isAnswer) {
        if (limit <= MIN_PAGE_SIZE) return false;
        pageSizes.set(relayUrl, Math.max(MIN_PAGE_SIZE, Math.floor(Math.min(limit, page.length) / 2)));
        continue;
      }
      lastPage = new Set(page.map(({ id }) => id));
      before = isKnown ? oldest.created_at - 1 : oldest.created_at;
      onPage(before);
    }
  }

  return {
    /** Fetches what is new and then what is old. False when the relay did not answer to the end. */
    async syncRelay(
      run: EngineRun,
      relayUrl: string,
      processPage: (giftWraps: NostrEvent[]) => Promise<void>,
    ): Promise<boolean> {
      const { account } = run;
      const beganAt = Math.floor(Date.now() / 1000);
      const lastSyncedAt = storage.getDmLastSyncedAt(account, relayUrl);
      const setSynced = () => storage.setDmLastSyncedAt(account, relayUrl, beganAt);

      if (lastSyncedAt > 0) {
        const isDone = await walk(run, relayUrl, { since: lastSyncedAt - DM_SYNC_LOOKBACK }, processPage);
        if (!isDone) return false;
        assertCurrent(run);
        setSynced();
      }

      const cursor = storage.getDmBackwardCursor(account, relayUrl);
      if (cursor === 0) return true;
      let isFirstPage = lastSyncedAt === 0;
      const isDone = await walk(run, relayUrl, cursor ? { until: cursor } : {}, processPage, (nextUntil) => {
        storage.setDmBackwardCursor(account, relayUrl, nextUntil);
        if (isFirstPage) setSynced();
        isFirstPage = false;
        listeners.tell("dataChanged");
      });
      if (!isDone) return false;
      assertCurrent(run);
      storage.setDmBackwardCursor(account, relayUrl, 0);
      if (isFirstPage) setSynced();
      return true;
    },

    /** For one run: a page at a time, and no gift wrap twice, whichever relays have it. */
    createPageProcessor(run: EngineRun): (giftWraps: NostrEvent[]) => Promise<void> {
      const opened = new Set<string>();
      let turn: Promise<void> = Promise.resolve();
      return (giftWraps) => {
        const step = async () => {
          const fresh = giftWraps.filter(({ id }) => !opened.has(id));
          if (fresh.length === 0) return;
          await receiving.processGiftWrapBatch(run, fresh);
          for (const { id } of fresh) opened.add(id);
        };
        const result = turn.then(step);
        turn = result.catch(() => {});
        return result;
      };
    },
  };
}
