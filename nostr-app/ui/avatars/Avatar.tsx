import { Avatar as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./Avatar.css";

/** The round frame of a picture that may be missing: an `AvatarImage`, and an `AvatarFallback` until it has loaded. */
export function AvatarRoot({ className, ...props }: ComponentProps<typeof Kit.Root>) {
  return <Kit.Root className={joinClasses("avatar", className)} {...props} />;
}
AvatarRoot.displayName = Kit.Root.displayName;

export function AvatarImage({ className, ...props }: ComponentProps<typeof Kit.Image>) {
  return <Kit.Image className={joinClasses("avatar-image", className)} {...props} />;
}

export function AvatarFallback({ className, ...props }: ComponentProps<typeof Kit.Fallback>) {
  return <Kit.Fallback className={joinClasses("avatar-fallback", className)} {...props} />;
}
