import { UserRoundCheck } from "lucide-react";
import { useFollowList } from "../../providers/contexts/FollowListContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { userIdToPubkey } from "../../services/events/userIds.ts";
import "./FollowingBadge.css";

/** Marks people whom the user follows. */
export function FollowingBadge({ pubkey, userId }: { pubkey?: string; userId?: string }) {
  const t = useMessages();
  const { followingSet } = useFollowList();
  if (!followingSet.has(pubkey ?? userIdToPubkey(userId ?? ""))) return null;
  return (
    <span className="following-badge" role="img" title={t("Following")} aria-label={t("Following")}>
      <UserRoundCheck aria-hidden />
    </span>
  );
}
