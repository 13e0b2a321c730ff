import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { UsernameText } from "../../accounts/people/SimpleUsername.tsx";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { EMBEDDED_TEXT_LIMIT, TextLimitContext } from "../inline/TextLimitContext.ts";
import { FollowButton } from "./FollowButton.tsx";
import { Nip05 } from "./Nip05.tsx";
import { ProfileAbout } from "./ProfileAbout.tsx";
import { TrustScoreBadge } from "./TrustScoreBadge.tsx";
import "./ProfileCard.css";

/** Who somebody is, in short. */
export function ProfileCard({ userId }: { userId: string }) {
  const { profile } = useFetchProfile(userId);
  const { autoLoadProfilePicture } = useContentPolicy();
  if (!profile) return null;
  const { pubkey, about, emojis } = profile;
  return (
    <div className="profile-card">
      {autoLoadProfilePicture && <SimpleUserAvatar userId={userId} size="semiBig" />}
      <FollowButton pubkey={pubkey} />
      <div className="profile-card-names">
        <div className="profile-card-name">
          <UsernameText profile={profile} />
          <TrustScoreBadge pubkey={pubkey} />
        </div>
        <Nip05 pubkey={pubkey} />
      </div>
      {about && (
        <TextLimitContext value={EMBEDDED_TEXT_LIMIT}>
          <ProfileAbout key={about} about={about} emojis={emojis} className="profile-card-about" />
        </TextLimitContext>
      )}
    </div>
  );
}
