import type { NostrEvent } from "nostr-tools/core";
import { useCallback } from "react";
import { TrustScoreFilterId } from "../../services/constants/policies.ts";
import { useContentPolicy } from "../contexts/ContentPolicyContext.ts";
import { useMuteList } from "../contexts/MuteListContext.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { useUserTrust } from "../contexts/UserTrustContext.ts";
import { filterNotification } from "./filterNotification.ts";

/** The test for what the user is to hear of: the same function until the answer may be another. */
export function useNotificationFilter(): (event: NostrEvent) => Promise<boolean> {
  const { pubkey } = useNostr();
  const { mutePubkeySet } = useMuteList();
  const { hideContentMentioningMutedUsers } = useContentPolicy();
  const { getMinTrustScore, meetsMinTrustScore } = useUserTrust();
  return useCallback(
    (event) => {
      const minScore = getMinTrustScore(TrustScoreFilterId.NOTIFICATIONS);
      return filterNotification(event, {
        pubkey,
        mutePubkeySet,
        hideContentMentioningMutedUsers,
        meetsMinTrustScore: async (author) => minScore === 0 || meetsMinTrustScore(author, minScore),
      });
    },
    [pubkey, mutePubkeySet, hideContentMentioningMutedUsers, getMinTrustScore, meetsMinTrustScore],
  );
}
