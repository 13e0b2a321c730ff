import { Upload } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Uploader } from "../../compose/uploads/Uploader.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import {
  ACCEPTED_IMAGE_TYPES,
  MAX_PROFILE_IMAGE_BYTES,
  MAX_PROFILE_IMAGE_MB,
} from "../../services/constants/profileImages.ts";
import { generateAvatarPlaceholder } from "../../services/util/avatarPlaceholder.ts";
import { Image } from "../../ui/images/Image.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import "./ProfilePictures.css";

interface ProfilePicturesProps {
  pubkey: string;
  banner: string;
  picture: string;
  onUploaded: (field: "banner" | "picture", url: string) => void;
}

/** The two pictures of a profile. A press on one uploads another in its place. */
export function ProfilePictures({ pubkey, banner, picture, onUploaded }: ProfilePicturesProps) {
  const t = useMessages();
  const placeholder = generateAvatarPlaceholder(pubkey);
  const draw = (url: string) => (
    <Image
      image={{ url: url || placeholder, pubkey }}
      errorPlaceholder={placeholder}
      className="profile-picture-image"
      classNames={{ wrapper: "profile-picture-frame" }}
    />
  );
  const checkPicture = ({ size }: File) =>
    size > MAX_PROFILE_IMAGE_BYTES
      ? t("Avatar image must be {{size}} MB or smaller", { size: MAX_PROFILE_IMAGE_MB })
      : undefined;
  return (
    <div className="profile-pictures">
      <PictureUploader
        className="profile-editor-banner"
        label={`${t("Upload")}: ${t("Banner URL")}`}
        onUploaded={(url) => onUploaded("banner", url)}
      >
        {draw(banner)}
      </PictureUploader>
      <PictureUploader
        className="profile-editor-avatar"
        label={`${t("Upload")}: ${t("Avatar URL")}`}
        validateFile={checkPicture}
        onUploaded={(url) => onUploaded("picture", url)}
      >
        {draw(picture)}
      </PictureUploader>
    </div>
  );
}

interface PictureUploaderProps {
  className: string;
  label: string;
  validateFile?: (file: File) => string | undefined;
  onUploaded: (url: string) => void;
  children: ReactNode;
}

function PictureUploader({ className, label, onUploaded, children, ...props }: PictureUploaderProps) {
  const [isUploading, setIsUploading] = useState(false);
  return (
    <Uploader
      {...props}
      className={className}
      accept={ACCEPTED_IMAGE_TYPES}
      multiple={false}
      onUploadStart={() => setIsUploading(true)}
      onUploadEnd={() => setIsUploading(false)}
      onUploadSuccess={({ url }) => onUploaded(url)}
    >
      <button type="button" aria-label={label} aria-busy={isUploading} disabled={isUploading}>
        {children}
        <span className="profile-picture-veil">{isUploading ? <Spinner /> : <Upload aria-hidden />}</span>
      </button>
    </Uploader>
  );
}
