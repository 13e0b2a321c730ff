import { Skeleton } from "../../ui/Skeleton.tsx";
import { AvatarSkeleton } from "./AvatarSkeleton.tsx";
import "./UserItemSkeleton.css";

/** Stands where a list of people will have a row. */
export function UserItemSkeleton({ hideFollowButton = false }: { hideFollowButton?: boolean }) {
  return (
    <div className="user-item-skeleton">
      <AvatarSkeleton />
      <div>
        <Skeleton className="user-item-skeleton-name" />
      </div>
      {!hideFollowButton && <Skeleton className="user-item-skeleton-button" />}
    </div>
  );
}
