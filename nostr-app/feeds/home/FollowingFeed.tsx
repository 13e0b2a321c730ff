import { Users } from "lucide-react";
import { Contacts } from "nostr-tools/kinds";
import { useState } from "react";
import { useFollowList } from "../../providers/contexts/FollowListContext.ts";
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

async function findRequests(pubkey: string) {
  const followings = await fetchFollowings(pubkey);
  const subRequests = await clientService.generateSubRequestsForPubkeys([pubkey, ...followings], pubkey);
  return { subRequests, isFollowingNobody: followings.length === 0 };
}

/** What the people write whom the user follows. */
export function FollowingFeed() {
  const { pubkey } = useNostr();
  const { followingSet } = useFollowList();
  const [version, setVersion] = useState({ followingSet });
  const found = useFeedRequests({ owner: pubkey, version, load: findRequests });
  // Whoever is followed later comes in with the next refresh, but the first ones at once.
  const isFirstFollow = found?.isFollowingNobody && followingSet.size > 0;
  if (isFirstFollow && version.followingSet !== followingSet) setVersion({ followingSet });

  if (found?.isFollowingNobody) return <FollowingWelcome />;
  return (
    <NormalFeed
      feedId={FeedTrustScoreFilterId.FOLLOWING}
      subRequests={found?.subRequests ?? []}
      isPubkeyFeed
      onRefresh={() => setVersion({ followingSet })}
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
