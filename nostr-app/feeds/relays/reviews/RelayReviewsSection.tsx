/*
 * Shows the mean rating, the count and a carousel of a relay's reviews, and lets a reader without
 * a review write one. `useRelayReviews` supplies the reviews and the state of the lookup; what is
 * drawn follows from these and from whether the editor is open. A published review goes back into
 * the hook, which returns it as `own`, so that head and carousel change without another lookup.
 */
import { PencilLine } from "lucide-react";
import { useState } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toRelayReviews } from "../../../services/links.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";
import { StarRating } from "../../../ui/StarRating.tsx";
import { getMeanRating } from "./pickReviews.ts";
import { RelayReviewEditor } from "./RelayReviewEditor.tsx";
import { RelayReviewsCarousel } from "./RelayReviewsCarousel.tsx";
import { useRelayReviews } from "./useRelayReviews.ts";
import "./RelayReviewsSection.css";

/** What people think of a relay, and where one says so oneself. */
export function RelayReviewsSection({ relayUrl }: { relayUrl: string }) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { own, others, isLoading, hasFailed, addOwn } = useRelayReviews(relayUrl);
  const [isWriting, setIsWriting] = useState(false);
  // The reader's own review counts in the mean and the number too. One own and two others make "3
  // reviews".
  const reviews = own ? [own, ...others] : others;
  /** Nobody has said that there are none before relays have answered. */
  const isKnown = reviews.length > 0 || !(isLoading || hasFailed);
  // Is 0 for an empty list, and the number is then shown only if `isKnown` holds.
  const mean = getMeanRating(reviews);
  const countText = t("{{count}} reviews", { count: reviews.length });

  return (
    <section className="relay-reviews" aria-label={t("Reviews")}>
      <div className="relay-reviews-head">
        {isKnown && <b className="relay-reviews-mean">{mean}</b>}
        <div className="relay-reviews-count">
          <StarRating stars={mean} />
          {reviews.length > 0 ? (
            <SecondaryPageLink to={toRelayReviews(relayUrl)}>{countText}</SecondaryPageLink>
          ) : (
            isKnown && <span>{countText}</span>
          )}
        </div>
        {!isWriting && !own && (
          <Button variant="outline" onClick={() => checkLogin(() => setIsWriting(true))}>
            <PencilLine aria-hidden />
            {t("Write a review")}
          </Button>
        )}
      </div>
      {isWriting && (
        <RelayReviewEditor
          relayUrl={relayUrl}
          onPublished={(review) => {
            // Once `own` is set, the button for writing stays hidden after the editor closes, and
            // the carousel takes the place of the empty text.
            addOwn(review);
            setIsWriting(false);
          }}
        />
      )}
      {reviews.length > 0 && <RelayReviewsCarousel relayUrl={relayUrl} own={own} others={others} />}
      {reviews.length === 0 && !isWriting && (
        <p className="relay-reviews-empty" role="status">
          {t(
            isLoading
              ? "Loading..."
              : hasFailed
                ? "Try again later or check your connection"
                : "No reviews yet. Be the first to write one!",
          )}
        </p>
      )}
    </section>
  );
}
