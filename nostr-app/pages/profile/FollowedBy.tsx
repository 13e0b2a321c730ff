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

/** All are asked at once, and only as many waited for as it takes to find enough. */
async function findFollowers({ pubkey, ownPubkey }: Question, limit: number): Promise<string[]> {
  const followings = await clientService.fetchFollowings(ownPubkey);
  const answers = followings
    .filter((following) => following !== pubkey)
    .map(async (following) => {
      const others = await clientService.fetchFollowings(following, false).catch((): string[] => []);
      return others.includes(pubkey) ? following : undefined;
    });
  const followers: string[] = [];
  for (const answer of answers) {
    const follower = await answer;
    if (follower) followers.push(follower);
    if (followers.length === limit) break;
  }
  return followers;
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
