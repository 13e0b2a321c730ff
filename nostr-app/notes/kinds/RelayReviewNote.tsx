import { ArrowRight } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { getRelayReviewRating } from "../../services/events/relayReview.ts";
import { getDTagValue } from "../../services/events/tags.ts";
import { toRelay } from "../../services/links.ts";
import { isWebsocketUrl, simplifyUrl } from "../../services/util/urlTests.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { StarRating } from "../../ui/StarRating.tsx";
import { Content } from "../content/Content.tsx";
import "./RelayReviewNote.css";

/** What somebody thinks of a relay. */
export function RelayReviewNote({ event, className }: { event: NostrEvent; className?: string }) {
  const url = getDTagValue(event);
  return (
    <div className={className}>
      <div className="relay-review">
        <StarRating stars={getRelayReviewRating(event)} />
        {url && <ArrowRight aria-hidden className="relay-review-arrow" />}
        {isWebsocketUrl(url) ? (
          <SecondaryPageLink to={toRelay(url)} className="relay-review-relay" dir="ltr">
            {simplifyUrl(url)}
          </SecondaryPageLink>
        ) : (
          <span className="relay-review-name">{url}</span>
        )}
      </div>
      <Content event={event} />
    </div>
  );
}
