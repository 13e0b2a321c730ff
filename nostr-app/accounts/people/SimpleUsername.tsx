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
  const { profile } = useFetchProfile(userId);
  return <UsernameText profile={profile} {...props} />;
}

/** The name, or the room that it will take. */
export function UsernameText({
  profile,
  showAt = false,
  className,
  skeletonClassName,
  withoutSkeleton = false,
}: Omit<UsernameProps, "userId"> & { profile: Profile | null }) {
  if (profile) {
    const { username, emojis } = profile;
    return <EmojifiedText text={showAt ? `@${username}` : username} emojis={emojis} className={className} />;
  }
  if (withoutSkeleton) return null;
  return <Skeleton className={joinClasses("simple-username-skeleton", skeletonClassName)} />;
}
