import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./SimpleUsername.css";

/** Somebody's name as text. */
export function SimpleUsername({ userId, className }: { userId: string; className?: string }) {
  const { profile } = useFetchProfile(userId);
  if (!profile) return <Skeleton className="simple-username-skeleton" />;
  return (
    <span className={className} dir="auto">
      {profile.username}
    </span>
  );
}
