/*
 * Finds the quotes and highlights of an event or of external content, and hands the requests for
 * them to a NoteList. The lookup first chooses relays, which for an event means waiting for the
 * relay list of its author, and then builds one filter for each kind of mention. Until it has
 * ended the list gets no requests. The trust threshold is the one that the other interaction lists
 * use.
 */
import { Highlights, LongFormArticle, ShortTextNote } from "nostr-tools/kinds";
import { NoteList } from "../../../feeds/list/NoteList.tsx";
import { useUserTrust } from "../../../providers/contexts/UserTrustContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { READING_TIME_LIMIT_MS } from "../../../services/client/lookups/bigRelayEvents.ts";
import type { SubRequest } from "../../../services/client/relayChoice.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { TrustScoreFilterId } from "../../../services/constants/policies.ts";
import { isReplaceableKind } from "../../../services/events/coordinates.ts";
import { getEventAuthor } from "../../../services/events/eventAuthor.ts";
import { isProtectedEvent } from "../../../services/events/tags.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../../services/relays/relayUrls.ts";
import { clientService } from "../../../services/singletons.ts";
import { resolveStuff, type Stuff } from "../../../services/threads/stuff.ts";

const MAX_RELAYS = 5;
const QUOTE_KINDS = [ShortTextNote, LongFormArticle, AdditionalKind.COMMENT, AdditionalKind.POLL];
const HIGHLIGHT_KINDS = [Highlights];
/**
 * One shared array, since a literal as the default would be a new prop for NoteList at each render
 * while the lookup runs.
 */
const NO_REQUESTS: SubRequest[] = [];

async function createQuoteRequests(stuff: Stuff): Promise<SubRequest[]> {
  const { event, stuffKey } = resolveStuff(stuff);
  if (!event) {
    // External content has no author whose relays could be asked, so the default ones must do, and
    // only highlights that name it in an `r` tag are sought.
    const urls = dedupeRelayUrls(MAX_RELAYS, getDefaultRelayUrls());
    return [{ urls, filter: { "#r": [stuffKey], kinds: HIGHLIGHT_KINDS } }];
  }
  const { read } = await clientService.fetchRelayList(getEventAuthor(event), READING_TIME_LIMIT_MS);
  const known = dedupeRelayUrls(MAX_RELAYS, read, getDefaultRelayUrls());
  // For a protected event these are merged without MAX_RELAYS; for others the limit is passed
  // again, so that many sightings don't mean many connections.
  const seen = clientService.getSeenEventRelayUrls(event.id);
  // Nothing about a protected event may be elsewhere.
  const urls = isProtectedEvent(event)
    ? dedupeRelayUrls(known, seen)
    : dedupeRelayUrls(MAX_RELAYS, known, seen);
  // A replaceable event gets a new id with each edit. Its highlights are therefore sought by its
  // address in `a` tags, those of other events by id in `e` tags.
  const highlighted = isReplaceableKind(event.kind) ? { "#a": [stuffKey] } : { "#e": [stuffKey] };
  return [
    { urls, filter: { "#q": [stuffKey], kinds: QUOTE_KINDS } },
    { urls, filter: { ...highlighted, kinds: HIGHLIGHT_KINDS } },
  ];
}

interface QuoteListProps {
  stuff: Stuff;
  onCountChange?: (count: number) => void;
}

/** Notes that quote something, and passages that people have marked in it. */
export function QuoteList({ stuff, onCountChange }: QuoteListProps) {
  const { getMinTrustScore } = useUserTrust();
  const { value: subRequests = NO_REQUESTS } = useLookup(stuff, createQuoteRequests);
  return (
    <NoteList
      subRequests={subRequests}
      trustScoreThreshold={getMinTrustScore(TrustScoreFilterId.INTERACTIONS)}
      onFilteredCountChange={onCountChange}
    />
  );
}
