/*
 * Draws a profile's banner and avatar as two upload buttons and tells the parent how each upload
 * goes. It keeps no state of its own: the URLs and the list of running uploads come in as props,
 * and changes go back through callbacks. `bind` ties those shared callbacks to one field, so the
 * uploader below handles either picture without knowing which one it has.
 */
import { Upload } from "lucide-react";
import type { ReactNode } from "react";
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

export type PictureField = "banner" | "picture";

interface ProfilePicturesProps {
  pubkey: string;
  banner: string;
  picture: string;
  /** Those whose pictures are on their way to a media server. */
  uploadingFields: PictureField[];
  /**
   * Takes a function of the current list instead of a finished list, so that two overlapping
   * uploads needn't overwrite each other's entry. With ["banner", "picture"] running, the end of
   * the banner leaves ["picture"].
   */
  onUploadingChange: (change: (fields: PictureField[]) => PictureField[]) => void;
  onUploaded: (field: PictureField, url: string) => void;
}

/** The two pictures of a profile. A press on one uploads another in its place. */
export function ProfilePictures({ pubkey, banner, picture, ...props }: ProfilePicturesProps) {
  const { uploadingFields, onUploadingChange, onUploaded } = props;
  const t = useMessages();
  const placeholder = generateAvatarPlaceholder(pubkey);
  // An empty URL is replaced by the placeholder made from the public key, which also stands in
  // when the picture can't be loaded.
  const draw = (url: string) => (
    <Image
      image={{ url: url || placeholder, pubkey }}
      errorPlaceholder={placeholder}
      className="profile-picture-image"
      classNames={{ wrapper: "profile-picture-frame" }}
    />
  );
  // Gives the message for a file that is too big and undefined for one that may go on. A file of
  // exactly the maximum size passes. Only the avatar is given this check.
  const checkPicture = ({ size }: File) =>
    size > MAX_PROFILE_IMAGE_BYTES
      ? t("Avatar image must be {{size}} MB or smaller", { size: MAX_PROFILE_IMAGE_MB })
      : undefined;
  const bind = (field: PictureField) => ({
    isUploading: uploadingFields.includes(field),
    onUploadStart: () => onUploadingChange((fields) => [...fields, field]),
    // Removes every entry of this field and leaves the other picture's entry alone.
    onUploadEnd: () => onUploadingChange((fields) => fields.filter((other) => other !== field)),
    onUploaded: (url: string) => onUploaded(field, url),
  });
  return (
    <div className="profile-pictures">
      <PictureUploader
        className="profile-editor-banner"
        label={`${t("Upload")}: ${t("Banner URL")}`}
        {...bind("banner")}
      >
        {draw(banner)}
      </PictureUploader>
      <PictureUploader
        className="profile-editor-avatar"
        label={`${t("Upload")}: ${t("Avatar URL")}`}
        validateFile={checkPicture}
        {...bind("picture")}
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
  isUploading: boolean;
  onUploadStart: () => void;
  onUploadEnd: () => void;
  onUploaded: (url: string) => void;
  children: ReactNode;
}

/**
 * `props` hands the class, the file check and the start and end callbacks on to Uploader. It is
 * spread first, so the fixed settings after it win.
 */
function PictureUploader({ label, isUploading, onUploaded, children, ...props }: PictureUploaderProps) {
  return (
    <Uploader
      {...props}
      accept={ACCEPTED_IMAGE_TYPES}
      multiple={false}
      onUploadSuccess={({ url }) => onUploaded(url)}
    >
      <button type="button" aria-label={label} aria-busy={isUploading} disabled={isUploading}>
        {children}
        <span className="profile-picture-veil">{isUploading ? <Spinner /> : <Upload aria-hidden />}</span>
      </button>
    </Uploader>
  );
}
