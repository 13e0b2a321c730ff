/*
 * Wraps the plain avatar in a link to the profile and a hover card, all three fed with the same
 * userId.
 */
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { formatUserId } from "../../services/events/userIds.ts";
import { toProfile } from "../../services/links.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { ProfileHoverCard } from "./ProfileHoverCard.tsx";
import { SimpleUserAvatar, type SimpleUserAvatarProps } from "./SimpleUserAvatar.tsx";

/** Somebody's picture as a link to the profile, which a pointer resting on it shows in short. */
export function UserAvatar(props: Pick<SimpleUserAvatarProps, "userId" | "className" | "size">) {
  const { autoLoadProfilePicture } = useContentPolicy();
  // Needed here for the link's label only: the picture has an empty alt, so the username, or the
  // formatted id until a profile is there, names the link.
  const { profile } = useFetchProfile(props.userId);
  // SimpleUserAvatar would return null by itself, but an empty link would be left around it.
  if (!autoLoadProfilePicture) return null;
  return (
    <ProfileHoverCard userId={props.userId}>
      <SecondaryPageLink
        to={toProfile(props.userId)}
        className="user-avatar-link"
        aria-label={profile?.username ?? formatUserId(props.userId)}
        onClick={(event) => event.stopPropagation()}
      >
        <SimpleUserAvatar {...props} />
      </SecondaryPageLink>
    </ProfileHoverCard>
  );
}
