import { type ComponentType, createContext, useContext } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { SimpleUserAvatar } from "./SimpleUserAvatar.tsx";
import "./ProfileCard.css";

type ProfileCardType = ComponentType<{ userId: string }>;

/** Who somebody is, in short. */
function PlainProfileCard({ userId }: { userId: string }) {
  const { profile } = useFetchProfile(userId);
  const { autoLoadProfilePicture } = useContentPolicy();
  if (!profile) return null;
  return (
    <div className="profile-card">
      {autoLoadProfilePicture && <SimpleUserAvatar userId={userId} size="semiBig" />}
      <strong dir="auto">{profile.username}</strong>
      {profile.nip05 && <span className="profile-card-address">{profile.nip05}</span>}
      {profile.about && <p dir="auto">{profile.about}</p>}
    </div>
  );
}

/** Layers above that know more of people, such as whom the user follows, put a card of their own here. */
export const ProfileCardContext = createContext<ProfileCardType>(PlainProfileCard);

export function ProfileCard({ userId }: { userId: string }) {
  const Card = useContext(ProfileCardContext);
  return <Card userId={userId} />;
}
