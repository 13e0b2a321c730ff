import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";

/** A person's name within a text that can't be pressed. */
export function InlineMentionText({ userId, className }: { userId: string; className?: string }) {
  const { profile } = useFetchProfile(userId);
  return profile && <span className={className}>@{profile.username}</span>;
}
