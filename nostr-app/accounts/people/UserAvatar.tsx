import { useState } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { toProfile } from "../../services/links.ts";
import { supportsHover } from "../../services/util/device.ts";
import { HoverCard, HoverCardContent, HoverCardTrigger } from "../../ui/menus/HoverCard.tsx";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { ProfileCard } from "./ProfileCard.tsx";
import { SimpleUserAvatar, type SimpleUserAvatarProps } from "./SimpleUserAvatar.tsx";

/** Somebody's picture as a link to the profile, which a pointer resting on it shows in short. */
export function UserAvatar(props: Pick<SimpleUserAvatarProps, "userId" | "className" | "size">) {
  const { autoLoadProfilePicture } = useContentPolicy();
  const { profile } = useFetchProfile(props.userId);
  const [hasCard] = useState(supportsHover);
  if (!autoLoadProfilePicture) return null;

  const link = (
    <SecondaryPageLink
      to={toProfile(props.userId)}
      className="user-avatar-link"
      aria-label={profile?.username}
      onClick={(event) => event.stopPropagation()}
    >
      <SimpleUserAvatar {...props} />
    </SecondaryPageLink>
  );
  if (!hasCard) return link;
  return (
    <HoverCard>
      <HoverCardTrigger asChild>{link}</HoverCardTrigger>
      <HoverCardContent className="user-avatar-card">
        <ProfileCard userId={props.userId} />
      </HoverCardContent>
    </HoverCard>
  );
}
