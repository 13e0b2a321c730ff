import { useMemo } from "react";
import { AvatarOrName } from "../../accounts/people/AvatarOrName.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { clientService } from "../../services/singletons.ts";

const MAX_ON_SMALL_SCREEN = 3;
const MAX_ON_LARGE_SCREEN = 5;
/** So many lists at a time: each can be a question to relays that nothing else on the page needs. */
const MAX_QUESTIONS = 20;

interface Question {
  pubkey: string;
  ownPubkey: string;
}

/** Looks at some lists at a time, until enough are found. */
async function findFollowers(
  { pubkey, ownPubkey }: Question,
  limit: number,
  signal: AbortSignal,
): Promise<string[]> {
  const followings = await clientService.fetchFollowings(ownPubkey);
  const waiting = followings.filter((following) => following !== pubkey);
  const isFollower = async (following: string) =>
    (await clientService.fetchFollowings(following, false).catch((): string[] => [])).includes(pubkey);

  const followers: string[] = [];
  while (waiting.length > 0 && followers.length < limit && !signal.aborted) {
    const asked = waiting.splice(0, MAX_QUESTIONS);
    const answers = await Promise.all(asked.map(isFollower));
    followers.push(...asked.filter((_, index) => answers[index]));
  }
  return followers.slice(0, limit);
}

/** Those among the people whom the reader follows who follow this one. */
export function FollowedBy({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { pubkey: ownPubkey } = useNostr();
  const { isSmallScreen } = useScreenSize();
  const question = useMemo(() => (ownPubkey ? { pubkey, ownPubkey } : undefined), [pubkey, ownPubkey]);
  const { value: followers = [] } = useLookup(question, (asked, signal) =>
    findFollowers(asked, isSmallScreen ? MAX_ON_SMALL_SCREEN : MAX_ON_LARGE_SCREEN, signal),
  );
  if (followers.length === 0) return null;
  return (
    <span className="profile-followed-by">
      {t("Followed by")}
      {followers.map((follower) => (
        <AvatarOrName key={follower} userId={follower} size="xSmall" />
      ))}
    </span>
  );
}
