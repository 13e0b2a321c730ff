import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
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
  /** For a row that is pressed as a whole: nothing in it leads anywhere by itself. */
  isPlain?: boolean;
  className?: string;
}

/** Somebody in a list of people. */
export function UserItem({
  userId,
  hideFollowButton = false,
  showFollowingBadge = false,
  isPlain = false,
  className,
}: UserItemProps) {
  const pubkey = userIdToPubkey(userId);
  const Avatar = isPlain ? SimpleUserAvatar : UserAvatar;
  const Name = isPlain ? SimpleUsername : Username;
  return (
    <div className={joinClasses("user-item", className)}>
      <Avatar userId={userId} />
      <div className="user-item-text">
        <div>
          <Name userId={userId} className="user-item-name" />
          {showFollowingBadge && <FollowingBadge pubkey={pubkey} />}
          <TrustScoreBadge pubkey={pubkey} />
        </div>
        <Nip05 pubkey={pubkey} isPlain={isPlain} />
      </div>
      {!hideFollowButton && <FollowButton pubkey={pubkey} />}
    </div>
  );
}
