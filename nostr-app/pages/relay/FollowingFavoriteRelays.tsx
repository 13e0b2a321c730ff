/*
 * Looks up the favourite relays of the people whom the logged-in reader follows, and lists them in
 * steps of ten. Each find is a pair of a relay URL and the users who like it, which a row hands on
 * to RelayItem. A skeleton stands at the end while the lookup runs, and a closing line after it.
 */
import { RelayInfoCardSkeleton } from "../../feeds/relays/info/RelayInfoCard.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { clientService } from "../../services/singletons.ts";
import { StepwiseList } from "../../ui/lists/StepwiseList.tsx";
import { RelayItem } from "./RelayItem.tsx";
import "../../ui/lists/listEnd.css";
import "./RelayItem.css";

const FOLLOWING_FAVORITE_RELAYS_PAGE_SIZE = 10;

/** The relays that the people whom the reader follows like best. */
export function FollowingFavoriteRelays() {
  const t = useMessages();
  const { pubkey } = useNostr();
  // A missing public key is passed as undefined, and an empty list doesn't count as a find. Until
  // there is a value, the list is drawn with no items.
  const {
    value: relays = [],
    isFetching,
    isSilent,
  } = useLookup(pubkey ?? undefined, clientService.fetchFollowingFavoriteRelays, (found) => found.length > 0);
  // Once fetching is over, `isSilent` matters only for an empty list: it decides between advice to
  // try again and the plain word that none were found.
  return (
    <div className="relay-items">
      <StepwiseList
        items={relays}
        step={FOLLOWING_FAVORITE_RELAYS_PAGE_SIZE}
        getKey={([url]) => url}
        row={([url, users]) => <RelayItem url={url} users={users} />}
        end={
          isFetching ? (
            <RelayInfoCardSkeleton />
          ) : (
            <p className="list-end">
              {t(
                relays.length > 0
                  ? "no more relays"
                  : isSilent
                    ? "Try again later or check your connection"
                    : "no relays found",
              )}
            </p>
          )
        }
      />
    </div>
  );
}
