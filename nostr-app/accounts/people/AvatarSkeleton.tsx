import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import type { AvatarSize } from "./SimpleUserAvatar.tsx";
import "./UserAvatar.css";

/** Where a loading row will have somebody's picture, unless the user wants none loaded. */
export function AvatarSkeleton({ size = "normal", className }: { size?: AvatarSize; className?: string }) {
  const { autoLoadProfilePicture } = useContentPolicy();
  if (!autoLoadProfilePicture) return null;
  return <Skeleton className={joinClasses("user-avatar", className)} data-size={size} />;
}
