import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { GenericRepost, Reaction, Repost, ShortTextNote, Zap } from "nostr-tools/kinds";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getReplaceableCoordinateFromEvent, isReplaceableKind } from "../../services/events/coordinates.ts";

const MAX_REACTIONS = 500;
const MAX_REPOSTS = 100;
const MAX_ZAPS = 500;

const REPOSTS = [Repost, GenericRepost];

interface StatsQuestion {
  /** Whoever uses the client: their own part is found also where the limits cut others off. */
  pubkey: string | undefined;
  /** Nobody can have zapped those who take no money. */
  takesZaps: boolean;
}

function createEventFilters(event: NostrEvent, { pubkey, takesZaps }: StatsQuestion): Filter[] {
  const names: Filter[] = [{ "#e": [event.id] }];
  if (isReplaceableKind(event.kind)) names.push({ "#a": [getReplaceableCoordinateFromEvent(event)] });
  const ownKinds = [Reaction, ...(event.kind === ShortTextNote ? [Repost] : REPOSTS)];
  return names.flatMap((name) => [
    { ...name, kinds: [Reaction], limit: MAX_REACTIONS },
    { ...name, kinds: REPOSTS, limit: MAX_REPOSTS },
    ...(takesZaps ? [{ ...name, kinds: [Zap], limit: MAX_ZAPS }] : []),
    ...(pubkey ? [{ ...name, authors: [pubkey], kinds: ownKinds }] : []),
    ...(pubkey && takesZaps ? [{ ...name, "#P": [pubkey], kinds: [Zap] }] : []),
  ]);
}

function createContentFilters(id: string, { pubkey }: StatsQuestion): Filter[] {
  const reactions: Filter = { "#i": [id], kinds: [AdditionalKind.EXTERNAL_CONTENT_REACTION] };
  return [{ ...reactions, limit: MAX_REACTIONS }, ...(pubkey ? [{ ...reactions, authors: [pubkey] }] : [])];
}

/** What to ask relays for everything that was done with an event, or with a thing outside the network. */
export const createStatsFilters = (stuff: NostrEvent | string, question: StatsQuestion): Filter[] =>
  typeof stuff === "string" ? createContentFilters(stuff, question) : createEventFilters(stuff, question);

/** The same for one note among many, in as few filters as possible. */
export function createListedFilters(event: NostrEvent, { pubkey, takesZaps }: StatsQuestion): Filter[] {
  const name: Filter = isReplaceableKind(event.kind)
    ? { "#a": [getReplaceableCoordinateFromEvent(event)] }
    : { "#e": [event.id] };
  const kinds = [Reaction, ...REPOSTS];
  return [
    { ...name, kinds: takesZaps ? [...kinds, Zap] : kinds, limit: MAX_REACTIONS },
    ...(pubkey ? [{ ...name, authors: [pubkey], kinds }] : []),
  ];
}
