import type { NostrEvent } from "nostr-tools/core";
import { Zap } from "nostr-tools/kinds";
import type { ClientService } from "../client/clientService.ts";
import { READING_TIME_LIMIT_MS } from "../client/lookups/bigRelayEvents.ts";
import {
  getReplaceableCoordinateFromEvent,
  isReplaceableKind,
  parseCoordinate,
} from "../events/coordinates.ts";
import { getEventAuthor } from "../events/eventAuthor.ts";
import { getRootBech32Id, getRootTag } from "../events/references.ts";
import { getFirstTagValue } from "../events/tags.ts";
import { BoundedMap } from "../util/boundedMap.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";
import { resolveStuff, type Stuff } from "./stuff.ts";

/** What a thread began with: an event, a replaceable event, or something outside the network. */
export interface RootInfo {
  type: "E" | "A" | "I";
  id: string;
  /** Who wrote it; unknown outside the network. */
  logicalPubkey?: string;
  /** Where a replaceable event may be found. */
  relay?: string | undefined;
}

interface Answer {
  info: RootInfo | undefined;
  /** The root was looked for in vain; it may be found another time. */
  isGuess?: boolean;
}

export interface ThreadRootDeps {
  client: Pick<ClientService, "fetchEvent" | "getEventHint">;
  validateZapReceipt: (event: NostrEvent) => Promise<boolean>;
}

export function createThreadRoots({ client, validateZapReceipt }: ThreadRootDeps) {
  const rootInfoCache = new BoundedMap<string, Promise<Answer>>({ maxSize: 2000 });

  function describe(event: NostrEvent): RootInfo {
    if (!isReplaceableKind(event.kind))
      return { type: "E", id: event.id, logicalPubkey: getEventAuthor(event) };
    const relay = client.getEventHint(event.id);
    return { type: "A", id: getReplaceableCoordinateFromEvent(event), logicalPubkey: event.pubkey, relay };
  }

  async function fetchRoot(event: NostrEvent): Promise<NostrEvent | undefined> {
    const code = getRootBech32Id(event);
    return code ? client.fetchEvent(code) : undefined;
  }

  /** Anybody can write a receipt, so only a true one can be a root. */
  async function findZapReceipt(event: NostrEvent): Promise<Answer> {
    const receipt = await fetchRoot(event);
    if (!receipt) return { info: undefined, isGuess: true };
    const isValid = receipt.kind === Zap && (await validateZapReceipt(receipt));
    return { info: isValid ? describe(receipt) : undefined };
  }

  async function findRoot(event: NostrEvent): Promise<Answer> {
    const root = event.kind === Zap ? undefined : getRootTag(event);
    const [name, id = "", relay, ...authors] = root?.tag ?? [];
    if (!root || !id) return { info: describe(event) };
    if (root.type === "i") return { info: { type: "I", id } };
    if (root.type === "a")
      return { info: { type: "A", id, logicalPubkey: parseCoordinate(id).pubkey, relay } };
    if (getFirstTagValue(event, "K") === String(Zap)) return findZapReceipt(event);
    const author = name === "E" ? authors[0] : authors[1];
    if (author) return { info: { type: "E", id, logicalPubkey: author } };
    // The replies must not wait for a root that no relay may have.
    const found = await withTimeLimit(fetchRoot(event), READING_TIME_LIMIT_MS).catch(() => undefined);
    return found ? { info: describe(found) } : { info: describe(event), isGuess: true };
  }

  function find(stuff: Stuff | null | undefined): Promise<Answer> {
    const { event, externalContent, stuffKey } = resolveStuff(stuff);
    if (externalContent) return Promise.resolve({ info: { type: "I", id: externalContent } });
    if (!event) return Promise.resolve({ info: undefined });
    const known = rootInfoCache.get(stuffKey);
    if (known) return known;
    const answer = findRoot(event);
    rootInfoCache.set(stuffKey, answer);
    return answer;
  }

  return {
    /** Gives nothing for a comment on a receipt that is not true, or can't be found. */
    parseRootInfo: async (stuff: Stuff | null | undefined): Promise<RootInfo | undefined> =>
      (await find(stuff)).info,

    /** Nobody looks at the thread any more, so another answer may be given next time. */
    async forgetGuess(stuff: Stuff): Promise<void> {
      const { isGuess } = await find(stuff);
      if (isGuess) rootInfoCache.delete(resolveStuff(stuff).stuffKey);
    },
  };
}
