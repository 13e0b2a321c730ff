import type { RelayInfoRecord } from "../database/records.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { afterFirstNotes } from "../util/firstNotes.ts";
import type { RelayInfoService } from "./relayInfoService.ts";
import type { RelayLimits } from "./sockets/relayRequests.ts";

/** What nearly every relay takes. */
export const CAUTIOUS_LIMITS: RelayLimits = {
  maxSubscriptions: 10,
  maxMessageLength: 100_000,
  maxEventLength: Number.POSITIVE_INFINITY,
  maxFilters: 10,
  maxLimit: Number.POSITIVE_INFINITY,
};
/** Of relays that describe themselves and name no number. */
const USUAL_SUBSCRIPTIONS = 20;

const readNumber = (value: unknown, otherwise: number): number =>
  typeof value === "number" && value >= 1 ? value : otherwise;

function readLimits(info: RelayInfoRecord): RelayLimits | undefined {
  const { url: _url, shortUrl: _shortUrl, supported_nips, ...document } = info;
  // Nothing else is known of a relay that has never been reached.
  if (supported_nips.length === 0 && Object.keys(document).length === 0) return undefined;
  const { max_subscriptions, max_message_length, max_filters, max_limit }: Record<string, unknown> = Object(
    document.limitation,
  );
  const { maxMessageLength, maxFilters } = CAUTIOUS_LIMITS;
  return {
    maxSubscriptions: readNumber(max_subscriptions, USUAL_SUBSCRIPTIONS),
    maxMessageLength: Math.min(readNumber(max_message_length, maxMessageLength), maxMessageLength),
    maxEventLength: readNumber(max_message_length, Number.POSITIVE_INFINITY),
    maxLimit: readNumber(max_limit, Number.POSITIVE_INFINITY),
    maxFilters: Math.min(readNumber(max_filters, maxFilters), maxFilters),
  };
}

/** Fewer subscriptions than that no relay refuses, and one that carries no more needn't be asked what it takes. */
const HARMLESS_COUNT = 3;

/** What relays take, by what they say about themselves. */
export interface KnownLimits {
  /** For a relay with so many subscriptions on a connection. */
  get: (url: string, subscriptionCount: number) => RelayLimits;
  /** Asks the relay unless it has been asked before. Ends when it has answered, or can't. */
  learn: (url: string) => Promise<void>;
}

export const NOTHING_KNOWN: KnownLimits = { get: () => CAUTIOUS_LIMITS, learn: async () => {} };

export function createRelayLimits({
  getRelayInfo,
  listenRefreshed,
}: Pick<RelayInfoService, "getRelayInfo" | "listenRefreshed">): KnownLimits {
  const limits = new Map<string, RelayLimits>();
  const asked = new Set<string>();

  function take(info: RelayInfoRecord | undefined): void {
    const known = info && readLimits(info);
    if (known) limits.set(info.url, known);
  }
  listenRefreshed(take);

  async function learn(url: string): Promise<void> {
    if (!limits.has(url)) take(await getRelayInfo(url));
  }

  return {
    get(url, subscriptionCount) {
      if (subscriptionCount >= HARMLESS_COUNT && !asked.has(url)) {
        asked.add(url);
        fireAndForget(async () => {
          await afterFirstNotes();
          await learn(url);
        });
      }
      return limits.get(url) ?? CAUTIOUS_LIMITS;
    },
    learn,
  };
}
