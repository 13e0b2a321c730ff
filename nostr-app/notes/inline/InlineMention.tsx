import { Username } from "../../accounts/people/Username.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./inlineLink.css";

interface InlineMentionProps {
  /** A public key, npub or nprofile. */
  userId: string;
  className?: string;
}

/** A person's name within a text. It leads to the profile. */
export const InlineMention = ({ userId, className }: InlineMentionProps) => (
  <Username userId={userId} showAt withoutSkeleton className={joinClasses("inline-link", className)} />
);
