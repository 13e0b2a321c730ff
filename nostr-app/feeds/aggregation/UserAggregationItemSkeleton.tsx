/*
 * Placeholder for a person's row while people load; it shares the row's class names and
 * stylesheet, so both follow the same layout rules.
 */
import { AvatarSkeleton } from "../../accounts/people/AvatarSkeleton.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./UserAggregationItem.css";

export const UserAggregationItemSkeleton = () => (
  <div className="aggregation">
    <AvatarSkeleton />
    <div className="aggregation-who">
      <Skeleton className="aggregation-skeleton-name" />
      <Skeleton className="aggregation-skeleton-time" />
    </div>
    <Skeleton className="aggregation-skeleton-count" />
  </div>
);
