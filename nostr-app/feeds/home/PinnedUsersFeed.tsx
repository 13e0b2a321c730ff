import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { usePinnedUsers } from "../../providers/contexts/PinnedUsersContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import { clientService } from "../../services/singletons.ts";
import { NormalFeed } from "../tabs/NormalFeed.tsx";
import { useFeedRequests } from "./useFeedRequests.ts";
import "../list/feedList.css";

/** What the people write whom the user has pinned. */
export function PinnedUsersFeed() {
  const t = useMessages();
  const { pubkey, pinnedUsersEvent } = useNostr();
  const { pinnedPubkeySet, listPubkey } = usePinnedUsers();
  // After a switch of account the former one's list is there for a moment.
  const isOwnList = pubkey !== null && pinnedUsersEvent?.pubkey === pubkey;
  const pubkeys = isOwnList ? [...pinnedPubkeySet] : [];
  const version = pubkeys.join(" ");
  const subRequests = useFeedRequests({
    owner: pubkeys.length > 0 ? pubkey : null,
    version,
    load: (owner) => clientService.generateSubRequestsForPubkeys(pubkeys, owner),
  });

  if (pubkeys.length === 0 && pubkey !== null && listPubkey === pubkey) {
    return (
      <div className="feed-end">
        <h2>{t("No notes found")}</h2>
      </div>
    );
  }
  return <NormalFeed feedId={FeedTrustScoreFilterId.PINNED} subRequests={subRequests ?? []} isPubkeyFeed />;
}
