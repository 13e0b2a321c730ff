import type { NostrEvent } from "nostr-tools/core";
import { useMemo, useState } from "react";
import { useDeletedEvent } from "../../../providers/contexts/DeletedEventContext.ts";
import { useMuteList } from "../../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useUserTrust } from "../../../providers/contexts/UserTrustContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { NoAnswerError } from "../../../services/client/lookups/lookUp.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { getDefaultRelayUrls } from "../../../services/relays/relayUrls.ts";
import { clientService } from "../../../services/singletons.ts";
import { useWorkedOut } from "../../list/useWorkedOut.ts";
import { pickReviews, type RelayReviews } from "./pickReviews.ts";

const MAX_REVIEWS = 100;
const NOTHING: RelayReviews = { own: undefined, others: [] };

async function fetchReviews(relayUrl: string, pubkey: string | null): Promise<NostrEvent[]> {
  const filter = { kinds: [AdditionalKind.RELAY_REVIEW], "#d": [relayUrl] };
  const ownFilters = pubkey ? [{ ...filter, authors: [pubkey] }] : [];
  let hasAnswer = false;
  const events = await clientService.fetchEvents(
    [relayUrl, ...getDefaultRelayUrls()],
    [{ ...filter, limit: MAX_REVIEWS }, ...ownFilters],
    {
      cache: true,
      onanswer: () => {
        hasAnswer = true;
      },
    },
  );
  if (!hasAnswer && events.length === 0) throw new NoAnswerError();
  return events;
}

/** What people think of a relay. */
export function useRelayReviews(relayUrl: string) {
  const { pubkey } = useNostr();
  const { mutePubkeySet } = useMuteList();
  const { isSpammer } = useUserTrust();
  const { isEventDeleted } = useDeletedEvent();
  const {
    value: events,
    isFetching,
    error,
  } = useLookup(`${relayUrl} ${pubkey}`, () => fetchReviews(relayUrl, pubkey));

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
  const own = published?.pubkey === pubkey && !isEventDeleted(published) ? published : found.own;
  return {
    own,
    others: found.others,
    isLoading: isFetching || isWorking,
    hasFailed: Boolean(error),
    addOwn: setPublished,
  };
}
