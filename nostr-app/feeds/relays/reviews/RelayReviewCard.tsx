import type { NostrEvent } from "nostr-tools/core";
import { SimpleUserAvatar } from "../../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../../accounts/people/SimpleUsername.tsx";
import { ContentPreview } from "../../../notes/contentPreview/ContentPreview.tsx";
import { ClickableCard } from "../../../notes/inline/ClickableCard.tsx";
import { ClientTag } from "../../../notes/inline/ClientTag.tsx";
import { FormattedTimestamp } from "../../../notes/inline/FormattedTimestamp.tsx";
import { Nip05 } from "../../../notes/people/Nip05.tsx";
import { TranslateButton } from "../../../notes/translation/TranslateButton.tsx";
import { getRelayReviewRating } from "../../../services/events/relayReview.ts";
import { toNote } from "../../../services/links.ts";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import { StarRating } from "../../../ui/StarRating.tsx";
import "./RelayReviewCard.css";

/** One review in short. A press opens it. */
export function RelayReviewCard({ event, className }: { event: NostrEvent; className?: string }) {
  const { push } = useSecondaryPage();
  return (
    <ClickableCard
      className={joinClasses("relay-review-card", className)}
      onClick={() => push(toNote(event))}
    >
      <div className="relay-review-head">
        <SimpleUserAvatar userId={event.pubkey} size="medium" />
        <div className="relay-review-author">
          <div>
            <SimpleUsername userId={event.pubkey} className="relay-review-name" />
            <ClientTag event={event} />
          </div>
          <small>
            <Nip05 pubkey={event.pubkey} append="·" />
            <FormattedTimestamp timestamp={event.created_at} short />
          </small>
        </div>
        <TranslateButton event={event} />
      </div>
      <StarRating stars={getRelayReviewRating(event)} />
      <ContentPreview event={event} className="relay-review-text" />
    </ClickableCard>
  );
}
