import { BadgeAlert, BadgeCheck } from "lucide-react";
import type { MouseEvent } from "react";
import { useFetchNip05 } from "../../providers/hooks/useFetchNip05.ts";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { toNoteList } from "../../services/links.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { Favicon } from "./Favicon.tsx";
import "./Nip05.css";

/** The name under which a domain is known as a whole. */
const ROOT_NAME = "_";

/** Characters. No domain is longer, and the line has room for less. */
const MAX_LENGTH = 253;

interface Nip05Props {
  pubkey: string;
  /** Follows the domain. */
  append?: string;
  /** For places from which no page can be opened. */
  isPlain?: boolean;
}

/** The address that somebody gives himself, and whether its domain agrees. */
export function Nip05({ pubkey, append, isPlain = false }: Nip05Props) {
  const { profile } = useFetchProfile(pubkey);
  const { nip05IsVerified, nip05Name, nip05Domain, isFetching } = useFetchNip05(profile?.nip05, pubkey);
  if (isFetching) return <Skeleton className="nip05-skeleton" />;
  if (!profile?.nip05 || !nip05Name || !nip05Domain) return null;

  const shownDomain = shortenText(nip05Domain, MAX_LENGTH);
  const link = { className: "nip05-domain", "data-verified": nip05IsVerified || undefined };
  /** Presses beside the link miss it; they don't mean the card around it. Where nothing is a link, they do. */
  const handleClick = isPlain ? undefined : (event: MouseEvent) => event.stopPropagation();
  const address = (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps presses from the card around it
    <span className="nip05" dir="ltr" onClick={handleClick}>
      {nip05Name !== ROOT_NAME && <span className="nip05-name">@{shortenText(nip05Name, MAX_LENGTH)}</span>}
      {nip05IsVerified ? (
        <Favicon domain={nip05Domain} fallback={<BadgeCheck className="nip05-verified" aria-hidden />} />
      ) : (
        <BadgeAlert className="nip05-unverified" aria-hidden />
      )}
      {isPlain ? (
        <span {...link}>{shownDomain}</span>
      ) : (
        <SecondaryPageLink {...link} to={toNoteList({ domain: nip05Domain })}>
          {shownDomain}
        </SecondaryPageLink>
      )}
    </span>
  );
  if (!append) return address;
  // What follows stands at the end of the line's own direction.
  return (
    <span className="nip05">
      {address}
      <span>{append}</span>
    </span>
  );
}
