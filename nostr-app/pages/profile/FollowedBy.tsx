import { useMemo } from "react";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { clientService } from "../../services/singletons.ts";

const MAX_ON_SMALL_SCREEN = 3;
const MAX_ON_LARGE_SCREEN = 5;

interface Question {
  pubkey: string;
  ownPubkey: string;
}

async function findFollowers({ pubkey, ownPubkey }: Question, limit: number): Promise<string[]> {
  const followings = await clientService.fetchFollowings(ownPubkey);
  const followers = await Promise.all(
    followings.map(async (following) => {
      const isFollower = (
        await clientService.fetchFollowings(following, false).catch((): string[] => [])
      ).includes(pubkey);
      return isFollower && following !== pubkey ? following : undefined;
    }),
  );
  return followers.filter((follower) => follower !== undefined).slice(0, limit);
}

/** Those among the people whom the reader follows who follow this one. */
export function FollowedBy({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { pubkey: ownPubkey } = useNostr();
  const { isSmallScreen } = useScreenSize();
  const question = useMemo(() => (ownPubkey ? { pubkey, ownPubkey } : undefined), [pubkey, ownPubkey]);
  const { value: followers = [] } = useLookup(question, (asked) =>
    findFollowers(asked, isSmallScreen ? MAX_ON_SMALL_SCREEN : MAX_ON_LARGE_SCREEN),
  );
  if (followers.length === 0) return null;
  return (
    <span className="profile-followed-by">
      {t("Followed by")}
      {followers.map((follower) => (
        <UserAvatar key={follower} userId={follower} size="xSmall" />
      ))}
    </span>
  );
}
