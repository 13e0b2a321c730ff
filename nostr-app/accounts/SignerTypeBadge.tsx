import { useMessages } from "../providers/hooks/useMessages.ts";
import type { SignerType } from "../services/settings/account.ts";
import { joinClasses } from "../ui/joinClasses.ts";
import "./SignerTypeBadge.css";

interface SignerBadge {
  /** A message key. */
  label: string;
  dot: "emerald" | "sky" | "violet" | "amber" | "yellow" | "pink";
}

/** What an account's badge says of the way it signs. */
export const SIGNER_TYPE_BADGES: Record<SignerType, SignerBadge> = {
  "nip-07": { label: "Extension", dot: "emerald" },
  bunker: { label: "Remote", dot: "sky" },
  ncryptsec: { label: "Encrypted Key", dot: "violet" },
  nsec: { label: "Private Key", dot: "amber" },
  "browser-nsec": { label: "Private Key", dot: "amber" },
  // The same in every language: no catalogue has it.
  npub: { label: "NPUB", dot: "yellow" },
};

const CUSTODY_BADGE: SignerBadge = { label: "Google", dot: "pink" };

export interface SignerTypeBadgeProps {
  signerType: SignerType;
  /** The remote signer is that of the key-custody service. */
  isZirarazuruv?: boolean;
  className?: string;
}

export function SignerTypeBadge({ signerType, isZirarazuruv = false, className }: SignerTypeBadgeProps) {
  const t = useMessages();
  const isCustody = isZirarazuruv && signerType === "bunker";
  const { label, dot } = isCustody ? CUSTODY_BADGE : SIGNER_TYPE_BADGES[signerType];
  return (
    <span className={joinClasses("signer-type-badge", className)} data-dot={dot}>
      {t(label)}
    </span>
  );
}
