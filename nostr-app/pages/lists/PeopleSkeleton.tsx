import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import "./PubkeyList.css";

/** Stands in the place of people who are still to come. */
export const PeopleSkeleton = () => (
  <div className="pubkey-list">
    <UserItemSkeleton />
    <UserItemSkeleton />
    <UserItemSkeleton />
  </div>
);
