import { Users } from "lucide-react";
import { Contacts } from "nostr-tools/kinds";
import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import { clientService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { NormalFeed } from "../tabs/NormalFeed.tsx";
import { useFeedRequests } from "./useFeedRequests.ts";
import "./Welcome.css";

/** Fails when no relay says whether there is a list: then nobody knows whom the user follows. */
async function fetchFollowings(pubkey: string): Promise<string[]> {
  const followings = await clientService.fetchFollowings(pubkey);
  if (followings.length > 0) return followings;
  const event = await clientService.fetchReplaceableEvent(pubkey, Contacts, undefined, false, true);
  return getPubkeysFromPTags(event?.tags ?? []);
}

/** Where to ask for the notes of the people whom the user follows. */
function useFollowingRequests() {
  const { pubkey, followListEvent } = useNostr();
  const ownList = followListEvent?.pubkey === pubkey ? followListEvent : null;
  const [version, setVersion] = useState({ list: ownList });
  const found = useFeedRequests({
    owner: pubkey,
    version,
    async load(owner) {
      // The account mostly has its list before the relays are asked for it.
      const known = getPubkeysFromPTags(version.list?.tags ?? []);
      const followings = known.length > 0 ? known : await fetchFollowings(owner);
      const subRequests = await clientService.generateSubRequestsForPubkeys([owner, ...followings], owner);
      return { subRequests, isFollowingNobody: followings.length === 0 };
    },
  });
  // Whoever is followed later comes in with the next refresh, but the first ones at once.
  const isWaiting = !found || found.isFollowingNobody;
  if (isWaiting && ownList && version.list !== ownList) setVersion({ list: ownList });
  return { found, refresh: () => setVersion({ list: null }) };
}

/** What the people write whom the user follows. */
export function FollowingFeed() {
  const { found, refresh } = useFollowingRequests();
  if (found?.isFollowingNobody) return <FollowingWelcome />;
  return (
    <NormalFeed
      feedId={FeedTrustScoreFilterId.FOLLOWING}
      subRequests={found?.subRequests ?? []}
      isPubkeyFeed
      onRefresh={refresh}
    />
  );
}

function FollowingWelcome() {
  const t = useMessages();
  const { navigate } = usePrimaryPage();
  return (
    <div className="welcome">
      <Users className="welcome-icon" aria-hidden />
      <h2>{t("Welcome to Corvane!")}</h2>
      <p>
        {t(
          "Your feed is empty because you are not following anyone yet. Start by exploring interesting content and following users you like!",
        )}
      </p>
      <div className="welcome-actions">
        <Button size="lg" onClick={() => navigate("search")}>
          {t("Explore")}
        </Button>
        <Button size="lg" variant="secondary" onClick={() => navigate("search")}>
          {t("Search Users")}
        </Button>
      </div>
    </div>
  );
}
