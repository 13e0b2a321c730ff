import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { toProfile } from "../../services/links.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import "./inlineLink.css";

interface InlineMentionProps {
  /** A public key, npub or nprofile. */
  userId: string;
  className?: string;
}

/** A person's name within a text. It leads to the profile. */
export function InlineMention({ userId, className }: InlineMentionProps) {
  const { profile } = useFetchProfile(userId);
  if (!profile) return null;
  return (
    <SecondaryPageLink
      to={toProfile(userId)}
      className={joinClasses("inline-link", className)}
      onClick={(event) => event.stopPropagation()}
    >
      @{profile.username}
    </SecondaryPageLink>
  );
}
