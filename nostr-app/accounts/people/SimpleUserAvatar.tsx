/*
 * Draws the picture of one user from the fetched profile and the policy on loading pictures. The
 * outcome is nothing, a skeleton or an image, decided in that order on each render.
 */
import type { MouseEvent } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { generateAvatarPlaceholder } from "../../services/util/avatarPlaceholder.ts";
import { Image } from "../../ui/images/Image.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./UserAvatar.css";

export type AvatarSize = "large" | "big" | "semiBig" | "normal" | "medium" | "small" | "xSmall" | "tiny";

export interface SimpleUserAvatarProps {
  /** A public key, npub or nprofile. */
  userId: string;
  size?: AvatarSize;
  className?: string | undefined;
  onClick?: (event: MouseEvent) => void;
  /** Shows the picture although the user wants none loaded. */
  ignorePolicy?: boolean;
}

/** Somebody's picture alone; who has none gets one made of the public key. */
export function SimpleUserAvatar({
  userId,
  size = "normal",
  className,
  onClick,
  ignorePolicy = false,
}: SimpleUserAvatarProps) {
  const { profile } = useFetchProfile(userId);
  const { autoLoadProfilePicture } = useContentPolicy();
  // Stands after both hooks, because React needs the same hooks to run on each render.
  if (!ignorePolicy && !autoLoadProfilePicture) return null;

  const classes = joinClasses("user-avatar", className);
  if (!profile) return <Skeleton className={classes} data-size={size} />;
  // Made from the key alone, it serves twice: as the picture when the profile has no avatar, and
  // as the errorPlaceholder for an avatar that fails to load.
  const placeholder = generateAvatarPlaceholder(profile.pubkey);
  return (
    <Image
      image={{ url: profile.avatar ?? placeholder, pubkey: profile.pubkey }}
      errorPlaceholder={placeholder}
      alt=""
      className="user-avatar-picture"
      classNames={{ wrapper: classes }}
      data-size={size}
      onClick={onClick}
    />
  );
}
