/*
 * Looks up the reviews of one relay and works out which of them the reader gets to see. Events
 * come from the relay itself and the default relays, and the reader's own review is asked for
 * separately. Deleted events are dropped before `pickReviews` chooses one for each author, and a
 * review published in this session takes precedence over the one found.
 */
import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { useMemo, useState } from "react";
import { useDeletedEvent } from "../../../providers/contexts/DeletedEventContext.ts";
import { useMuteList } from "../../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useUserTrust } from "../../../providers/contexts/UserTrustContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { NoAnswerError } from "../../../services/client/lookups/lookUp.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../../services/relays/relayUrls.ts";
import { clientService } from "../../../services/singletons.ts";
import { useWorkedOut } from "../../list/useWorkedOut.ts";
import { pickReviews, type RelayReviews } from "./pickReviews.ts";

const MAX_REVIEWS = 100;
/**
 * One shared object, so the starting value handed to `useWorkedOut` is the same in every render.
 */
const NOTHING: RelayReviews = { own: undefined, others: [] };

/** Where one's own review of a relay may be that nobody has chosen. */
async function findOwnRelays(pubkey: string): Promise<string[]> {
  const { write } = await clientService.fetchRelayList(pubkey);
  return dedupeRelayUrls(write, getDefaultRelayUrls());
}

async function fetchReviews(relayUrl: string, pubkey: string | null): Promise<NostrEvent[]> {
  const filter = { kinds: [AdditionalKind.RELAY_REVIEW], "#d": [relayUrl] };
  // The own review gets a filter without a limit, since it may be older than the newest hundred.
  // Logged out, there is nothing to ask for.
  const ownFilters = pubkey ? [{ ...filter, authors: [pubkey] }] : [];
  // From these any other relay would learn who looks at it.
  const isChosen = clientService.isChosenRelay(relayUrl);
  // Tells relays that answered with nothing from relays that didn't answer at all.
  let hasAnswer = false;
  const ask = (urls: string[], filters: Filter[]) =>
    clientService.fetchEvents(urls, filters, {
      cache: true,
      onanswer: () => {
        hasAnswer = true;
      },
    });
  // Both questions run side by side. For a chosen relay the own filter goes along with the general
  // one; otherwise it goes to the reader's write relays and the defaults.
  const answers = await Promise.all([
    ask(
      [relayUrl, ...getDefaultRelayUrls()],
      [{ ...filter, limit: MAX_REVIEWS }, ...(isChosen ? ownFilters : [])],
    ),
    pubkey && !isChosen ? ask(await findOwnRelays(pubkey), ownFilters) : [],
  ]);
  // The own review can be in both answers. That does no harm, as `pickReviews` keeps one event for
  // each author.
  const events = answers.flat();
  // Events without any call of `onanswer` still count as a result; only silence with nothing in
  // hand is a failure.
  if (!hasAnswer && events.length === 0) throw new NoAnswerError();
  return events;
}

/** What people think of a relay. */
export function useRelayReviews(relayUrl: string) {
  const { pubkey } = useNostr();
  const { mutePubkeySet } = useMuteList();
  const { isSpammer } = useUserTrust();
  const { isEventDeleted } = useDeletedEvent();
  // The key holds the pubkey too, because the own review that is asked for depends on the account.
  const {
    value: events,
    isFetching,
    error,
  } = useLookup(`${relayUrl} ${pubkey}`, () => fetchReviews(relayUrl, pubkey));

  // The memo holds a function, not its result: `useWorkedOut` gets a new piece of work only when
  // the events, the account or one of the rules changes.
  const work = useMemo(
    () => () => {
      const reviews = events?.filter((event) => !isEventDeleted(event));
      return reviews ? pickReviews(reviews, { pubkey, mutePubkeySet, isSpammer }) : NOTHING;
    },
    [events, pubkey, mutePubkeySet, isSpammer, isEventDeleted],
  );
  const { value: found, isWorking } = useWorkedOut(work, NOTHING);

  // What was just written is newer than anything that the relays still answer.
  const [published, setPublished] = useState<NostrEvent>();
  // Applies only while its author is logged in and it isn't deleted; otherwise the found review
  // returns. With nothing published and nobody logged in, `undefined` is compared with `null`, so
  // `isEventDeleted` never gets `undefined`.
  const own = published?.pubkey === pubkey && !isEventDeleted(published) ? published : found.own;
  return {
    own,
    others: found.others,
    isLoading: isFetching || isWorking,
    hasFailed: Boolean(error),
    addOwn: setPublished,
  };
}
