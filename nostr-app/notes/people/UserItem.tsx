import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { userIdToPubkey } from "../../services/events/userIds.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { FollowingBadge } from "../inline/FollowingBadge.tsx";
import { FollowButton } from "./FollowButton.tsx";
import { Nip05 } from "./Nip05.tsx";
import { TrustScoreBadge } from "./TrustScoreBadge.tsx";
import "./UserItem.css";

interface UserItemProps {
  /** A public key, npub or nprofile. */
  userId: string;
  hideFollowButton?: boolean;
  showFollowingBadge?: boolean;
  className?: string;
}

/** Somebody in a list of people. */
export function UserItem({
  userId,
  hideFollowButton = false,
  showFollowingBadge = false,
  className,
}: UserItemProps) {
  const pubkey = userIdToPubkey(userId);
  return (
    <div className={joinClasses("user-item", className)}>
      <UserAvatar userId={userId} />
      <div className="user-item-text">
        <div>
          <Username userId={userId} className="user-item-name" />
          {showFollowingBadge && <FollowingBadge pubkey={pubkey} />}
          <TrustScoreBadge pubkey={pubkey} />
        </div>
        <Nip05 pubkey={pubkey} />
      </div>
      {!hideFollowButton && <FollowButton pubkey={pubkey} />}
    </div>
  );
}
