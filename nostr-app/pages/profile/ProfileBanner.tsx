import { ImageWithLightbox } from "../../notes/media/pictures/ImageWithLightbox.tsx";
import { generateAvatarPlaceholder } from "../../services/util/avatarPlaceholder.ts";

interface ProfileBannerProps {
  pubkey: string;
  banner: string | undefined;
}

/** The wide picture at the top of a profile; who has none gets one made of the public key. */
export function ProfileBanner({ pubkey, banner }: ProfileBannerProps) {
  const placeholder = generateAvatarPlaceholder(pubkey);
  const url = banner || placeholder;
  return (
    <ImageWithLightbox
      key={url}
      image={{ url, pubkey }}
      errorPlaceholder={placeholder}
      className="profile-banner-picture"
      classNames={{ wrapper: "profile-banner-frame" }}
      ignoreAutoLoadPolicy
    />
  );
}
