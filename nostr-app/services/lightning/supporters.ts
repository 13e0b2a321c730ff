import dayjs from "dayjs";
import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import type { ClientService } from "../client/clientService.ts";
import { MAKER_AUTHOR_PUBKEY, MAKER_PUBKEYS } from "../constants/urls.ts";
import { sortEventsNewestFirst } from "../events/eventOrder.ts";
import { parseZapReceipt } from "../events/zapReceipt.ts";

const MAX_RELAYS = 4;
const MIN_SATS = 1000;

/** Somebody who has lately given money to the makers of this client. */
export interface RecentSupporter {
  pubkey: string;
  /** Satoshis, all together. */
  amount: number;
  /** What they wrote last. */
  comment: string;
  /** Seconds. */
  createdAt: number;
}

function addUp(receipts: NostrEvent[]): RecentSupporter[] {
  const supporters = new Map<string, RecentSupporter>();
  for (const receipt of receipts) {
    const {
      senderPubkey: pubkey,
      recipientPubkey = "",
      amount = 0,
      comment = "",
    } = parseZapReceipt(receipt) ?? {};
    // A receipt can tag more people than the one who was paid.
    if (!pubkey || MAKER_PUBKEYS.includes(pubkey) || !MAKER_PUBKEYS.includes(recipientPubkey)) continue;
    const known = supporters.get(pubkey) ?? { pubkey, amount: 0, comment: "", createdAt: receipt.created_at };
    supporters.set(pubkey, {
      ...known,
      amount: known.amount + amount,
      comment: known.comment || comment,
    });
  }
  return [...supporters.values()]
    .filter(({ amount }) => amount >= MIN_SATS)
    .toSorted((a, b) => b.amount - a.amount);
}

export function createSupporters(
  { fetchRelayList, fetchEvents }: Pick<ClientService, "fetchRelayList" | "fetchEvents">,
  validateZapReceipt: (receipt: NostrEvent) => Promise<boolean>,
) {
  let recentSupportersCache: RecentSupporter[] | null = null;
  let newestRun = 0;
  return {
    /** Those of the last month who gave enough, the most generous first. */
    async fetchRecentSupporters(isForced = false): Promise<RecentSupporter[]> {
      if (recentSupportersCache && !isForced) return recentSupportersCache;
      const run = ++newestRun;
      const { read } = await fetchRelayList(MAKER_AUTHOR_PUBKEY);
      let hasAnswer = false;
      const receipts = await fetchEvents(
        read.slice(0, MAX_RELAYS),
        { kinds: [Zap], "#p": [...MAKER_PUBKEYS], since: dayjs().subtract(1, "month").unix() },
        {
          onanswer: () => {
            hasAnswer = true;
          },
        },
      );
      const checked = await Promise.all(
        sortEventsNewestFirst(receipts).map(async (receipt) =>
          (await validateZapReceipt(receipt)) ? [receipt] : [],
        ),
      );
      const supporters = addUp(checked.flat());
      // Without an answer nobody knows that there are none, and what a slow relay says of earlier is out of date.
      if (hasAnswer && run === newestRun) recentSupportersCache = supporters;
      return supporters;
    },
    invalidateRecentSupportersCache(): void {
      recentSupportersCache = null;
      newestRun++;
    },
  };
}
