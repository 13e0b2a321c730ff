import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { usePinnedUsers } from "../../providers/contexts/PinnedUsersContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import { clientService } from "../../services/singletons.ts";
import { NormalFeed } from "../tabs/NormalFeed.tsx";
import { FeedUnreached } from "./FeedUnreached.tsx";
import { useFeedRequests } from "./useFeedRequests.ts";
import "../list/feedList.css";

/** Where to ask for the notes of the people whom the user has pinned. */
export function usePinnedRequests() {
  const { pubkey, pinnedUsersEvent } = useNostr();
  const { pinnedPubkeySet, listPubkey } = usePinnedUsers();
  // After a switch of account the former one's list is there for a moment.
  const isOwnList = pubkey !== null && pinnedUsersEvent?.pubkey === pubkey;
  const pubkeys = isOwnList ? [...pinnedPubkeySet] : [];
  const people = pubkeys.join(" ");
  const isWhole = pubkey !== null && listPubkey === pubkey;
  const [version, setVersion] = useState({ people, isWhole });
  const { found, isLate, retry } = useFeedRequests({
    owner: pubkeys.length > 0 ? pubkey : null,
    version: version.people,
    load: (owner) => clientService.generateSubRequestsForPubkeys(pubkeys, owner),
  });
  // Once the whole list is read, a change of it waits for the next refresh.
  const isReading = version.isWhole && found !== undefined;
  const isChanged = version.people !== people || version.isWhole !== isWhole;
  if (isChanged && !isReading) setVersion({ people, isWhole });

  return {
    subRequests: found,
    isLate,
    retry,
    isNobodyPinned: isWhole && pubkeys.length === 0,
    refresh: () => setVersion({ people, isWhole }),
  };
}

/** What the people write whom the user has pinned. */
export function PinnedUsersFeed() {
  const t = useMessages();
  const { subRequests = [], isLate, retry, isNobodyPinned, refresh } = usePinnedRequests();
  if (isNobodyPinned) {
    return (
      <div className="feed-end">
        <h2>{t("No notes found")}</h2>
      </div>
    );
  }
  if (isLate) return <FeedUnreached onRetry={retry} />;
  return (
    <NormalFeed
      feedId={FeedTrustScoreFilterId.PINNED}
      subRequests={subRequests}
      isPubkeyFeed
      onRefresh={refresh}
    />
  );
}
