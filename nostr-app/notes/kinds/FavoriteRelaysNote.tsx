import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { useFetchRelayInfo } from "../../providers/hooks/useFetchRelayInfo.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toRelay } from "../../services/links.ts";
import { getRelayUrlsFromTags } from "../../services/relays/relayUrls.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./FavoriteRelaysNote.css";

interface FavoriteRelaysNoteProps {
  event: NostrEvent;
  className?: string;
  /** Within another note. */
  embedded?: boolean;
}

/** The relays that somebody likes to read. */
export function FavoriteRelaysNote({ event, className, embedded = false }: FavoriteRelaysNoteProps) {
  const t = useMessages();
  const urls = useMemo(() => getRelayUrlsFromTags(event), [event]);
  return (
    <div className={joinClasses("favorite-relays", className)} data-embedded={embedded || undefined}>
      <header className="favorite-relays-head">
        <h3>{t("Favorite Relays")}</h3>
        <span>{t("n relays", { n: urls.length })}</span>
      </header>
      <div className="favorite-relays-grid">
        {urls.map((url) => (
          <FavoriteRelay key={url} url={url} />
        ))}
      </div>
    </div>
  );
}

function FavoriteRelay({ url }: { url: string }) {
  const { relayInfo, isFetching } = useFetchRelayInfo(url);
  const shortUrl = simplifyUrl(url);
  return (
    <SecondaryPageLink to={toRelay(url)} className="favorite-relay">
      <RelayIcon url={url} />
      <span className="favorite-relay-names">
        <strong dir="auto">{relayInfo?.name || shortUrl}</strong>
        {relayInfo?.name && <small dir="ltr">{shortUrl}</small>}
      </span>
      {isFetching ? (
        <Skeleton className="favorite-relay-skeleton" />
      ) : (
        relayInfo?.description && (
          <span className="favorite-relay-description" dir="auto">
            {relayInfo.description}
          </span>
        )
      )}
    </SecondaryPageLink>
  );
}
