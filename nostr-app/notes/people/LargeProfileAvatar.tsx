import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { generateAvatarPlaceholder } from "../../services/util/avatarPlaceholder.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { ImageWithLightbox } from "../media/pictures/ImageWithLightbox.tsx";
import "./LargeProfileAvatar.css";

/** The picture that lies over the lower edge of a profile's banner. It opens large. */
export function LargeProfileAvatar({ userId }: { userId: string }) {
  const { profile } = useFetchProfile(userId);
  if (!profile) return <Skeleton className="large-profile-avatar" />;
  const placeholder = generateAvatarPlaceholder(profile.pubkey);
  return (
    <ImageWithLightbox
      image={{ url: profile.avatar ?? placeholder, pubkey: profile.pubkey }}
      errorPlaceholder={placeholder}
      className="large-profile-avatar-picture"
      classNames={{ wrapper: "large-profile-avatar" }}
      ignoreAutoLoadPolicy
    />
  );
}
