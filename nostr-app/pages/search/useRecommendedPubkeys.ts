import { useState } from "react";
import { useFollowList } from "../../providers/contexts/FollowListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { type UserTrust, useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { usePageActive } from "../../ui/navigation/PageActiveContext.ts";

const RECOMMENDED_USER_COUNT = 5;

/**
 * The web of trust grows after a start, and is another one after a switch of account: each time it is asked again. Who
 * comes while somebody reads waits for the next look at the page, because the notes below would jump.
 */
export function useRecommendedPubkeys() {
  const { pubkey } = useNostr();
  const { followingSet } = useFollowList();
  const { pickRecommendedPubkeys } = useUserTrust();
  const isActive = usePageActive();
  const [drawn, setDrawn] = useState<{
    owner: string | null;
    pubkeys: string[];
    asked?: UserTrust["pickRecommendedPubkeys"];
  }>({ owner: pubkey, pubkeys: [] });

  const draw = () =>
    pubkey ? pickRecommendedPubkeys(RECOMMENDED_USER_COUNT, new Set([...followingSet, pubkey])) : [];
  const show = (pubkeys: string[]) => setDrawn({ owner: pubkey, pubkeys, asked: pickRecommendedPubkeys });

  const mayAppear = !isActive || !drawn.asked;
  // Right after a switch the functions still know the former account's people.
  if (drawn.owner !== pubkey) show([]);
  else if (mayAppear && drawn.pubkeys.length === 0 && drawn.asked !== pickRecommendedPubkeys) show(draw());

  return { pubkeys: drawn.owner === pubkey ? drawn.pubkeys : [], shuffle: () => show(draw()) };
}
