import type { NostrEvent } from "nostr-tools/core";
import { useContext, useMemo } from "react";
import { useFetchRelayInfo } from "../../providers/hooks/useFetchRelayInfo.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toRelay } from "../../services/links.ts";
import { getRelayUrlsFromTags } from "../../services/relays/relayUrls.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useStepwiseItems } from "../../ui/lists/useStepwiseItems.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { ClickableCard } from "../inline/ClickableCard.tsx";
import { RelayCardContext } from "./RelayCardContext.ts";
import "./FavoriteRelaysNote.css";

/** Each relay that shows is asked what it says of itself. */
const SHOWN_STEP = 40;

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
  const { visibleItems, restMark } = useStepwiseItems(urls, SHOWN_STEP);
  return (
    <div className={joinClasses("favorite-relays", className)} data-embedded={embedded || undefined}>
      <header className="favorite-relays-head">
        <h3>{t("Favorite Relays")}</h3>
        <span>{t("n relays", { n: urls.length })}</span>
      </header>
      <div className="favorite-relays-grid">
        {visibleItems.map((url) => (
          <FavoriteRelay key={url} url={url} />
        ))}
      </div>
      {restMark}
    </div>
  );
}

function FavoriteRelay({ url }: { url: string }) {
  const { push } = useSecondaryPage();
  const RelayCard = useContext(RelayCardContext);
  const { relayInfo, isFetching } = useFetchRelayInfo(url);
  if (isFetching) return <Skeleton className="favorite-relay favorite-relay-skeleton" />;
  return (
    <ClickableCard className="favorite-relay" onClick={() => push(toRelay(url))}>
      {relayInfo && RelayCard ? (
        <RelayCard relayInfo={relayInfo} />
      ) : (
        <div className="favorite-relay-row">
          <RelayIcon url={url} />
          <span dir="ltr">{simplifyUrl(url)}</span>
        </div>
      )}
    </ClickableCard>
  );
}
