import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { UserItem } from "../../notes/people/UserItem.tsx";
import { useFollowList } from "../../providers/contexts/FollowListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { type UserTrust, useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { SectionHeader } from "../../ui/SectionHeader.tsx";
import "./RecommendedUsers.css";

const RECOMMENDED_USER_COUNT = 5;

/** People whom many of the user's followings follow. */
export function RecommendedUsers() {
  const t = useMessages();
  const { pubkeys, shuffle } = useRecommendedPubkeys();
  const [turnCount, setTurnCount] = useState(0);
  if (pubkeys.length === 0) return null;

  function handleShuffle() {
    shuffle();
    setTurnCount(turnCount + 1);
  }
  return (
    <section className="recommended-users">
      <SectionHeader
        title={t("Followed by your follows")}
        action={
          <Button variant="link" size="sm" onClick={handleShuffle}>
            <RefreshCw key={turnCount} data-turns={turnCount > 0 || undefined} aria-hidden />
            {t("Shuffle")}
          </Button>
        }
      />
      {pubkeys.map((pubkey) => (
        <UserItem key={pubkey} userId={pubkey} />
      ))}
    </section>
  );
}

/** The web of trust grows after a start, and is another one after a switch of account: each time it is asked again. */
function useRecommendedPubkeys() {
  const { pubkey } = useNostr();
  const { followingSet } = useFollowList();
  const { pickRecommendedPubkeys } = useUserTrust();
  const [drawn, setDrawn] = useState<{
    owner: string | null;
    pubkeys: string[];
    asked?: UserTrust["pickRecommendedPubkeys"];
  }>({ owner: pubkey, pubkeys: [] });

  const draw = () =>
    pubkey ? pickRecommendedPubkeys(RECOMMENDED_USER_COUNT, new Set([...followingSet, pubkey])) : [];
  const show = (pubkeys: string[]) => setDrawn({ owner: pubkey, pubkeys, asked: pickRecommendedPubkeys });

  // Right after a switch the functions still know the former account's people.
  if (drawn.owner !== pubkey) show([]);
  else if (drawn.pubkeys.length === 0 && drawn.asked !== pickRecommendedPubkeys) show(draw());

  return { pubkeys: drawn.owner === pubkey ? drawn.pubkeys : [], shuffle: () => show(draw()) };
}
