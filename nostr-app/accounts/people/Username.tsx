/*
 * Turns a fetched profile into a linked name with a hover card, and leaves the waiting state to
 * UsernameText.
 */
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { toProfile } from "../../services/links.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { ProfileHoverCard } from "./ProfileHoverCard.tsx";
import { type UsernameProps, UsernameText } from "./SimpleUsername.tsx";
import "./Username.css";

/** Somebody's name as a link to the profile, which a pointer resting on it shows in short. */
export function Username({ userId, className, ...props }: UsernameProps) {
  const { profile, isFetching } = useFetchProfile(userId);
  // className is taken out of the props, so it goes to the link alone and a skeleton gets only
  // skeletonClassName.
  const name = <UsernameText profile={profile} isFetching={isFetching} isDirected {...props} />;
  // Without a profile the name is a skeleton or null, so there is nothing to link yet.
  if (!profile) return name;
  return (
    <ProfileHoverCard userId={userId}>
      <SecondaryPageLink
        to={toProfile(userId)}
        dir="auto"
        className={joinClasses("username", className)}
        onClick={(event) => event.stopPropagation()}
      >
        {name}
      </SecondaryPageLink>
    </ProfileHoverCard>
  );
}
