import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import type { Profile } from "../../services/events/profile.ts";
import { EmojifiedText } from "../../ui/emoji/EmojifiedText.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./SimpleUsername.css";

export interface UsernameProps {
  /** A public key, npub or nprofile. */
  userId: string;
  /** Puts "@" before the name. */
  showAt?: boolean;
  className?: string | undefined;
  skeletonClassName?: string | undefined;
  /** For names within a text: nothing stands there until the name is known. */
  withoutSkeleton?: boolean;
}

/** Somebody's name as text. */
export function SimpleUsername({ userId, ...props }: UsernameProps) {
  const { profile, isFetching } = useFetchProfile(userId);
  return <UsernameText profile={profile} isFetching={isFetching} {...props} />;
}

interface UsernameTextProps extends Omit<UsernameProps, "userId"> {
  profile: Profile | null;
  isFetching?: boolean;
  isDirected?: boolean;
}

/** The name, or the room that it will take. Nothing when what should be somebody's key is none. */
export function UsernameText({
  profile,
  isFetching = false,
  showAt = false,
  className,
  skeletonClassName,
  withoutSkeleton = false,
  isDirected = false,
}: UsernameTextProps) {
  if (profile) {
    const { username, emojis } = profile;
    const text = showAt ? `@${username}` : username;
    return <EmojifiedText text={text} emojis={emojis} className={className} isDirected={isDirected} />;
  }
  if (!isFetching || withoutSkeleton) return null;
  return <Skeleton className={joinClasses("simple-username-skeleton", skeletonClassName)} />;
}
