/*
 * Lays review cards out in one row that can be swiped or moved with the wheel: the reader's own
 * review first, then up to ten others in the order given. When there are more, the last slide
 * links to the page with all of them. Nothing is fetched, sorted or filtered here, so `others`
 * must come newest first and without `own`, which would otherwise appear twice.
 */
import { WheelGesturesPlugin } from "embla-carousel-wheel-gestures";
import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toRelayReviews } from "../../../services/links.ts";
import { supportsHover } from "../../../services/util/device.ts";
import {
  Carousel,
  CarouselContent,
  CarouselItem,
  CarouselNext,
  CarouselPrevious,
} from "../../../ui/controls/Carousel.tsx";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";
import { RelayReviewCard } from "./RelayReviewCard.tsx";
import "./RelayReviewsCarousel.css";

/**
 * Doesn't count the reader's own review. Ten others give ten cards and no link; eleven give ten
 * cards and the link.
 */
const MAX_OTHERS = 10;

interface RelayReviewsCarouselProps {
  relayUrl: string;
  own: NostrEvent | undefined;
  others: NostrEvent[];
}

/** The reader's own review and the newest others, side by side. */
export function RelayReviewsCarousel({ relayUrl, own, others }: RelayReviewsCarouselProps) {
  const t = useMessages();
  // The initialiser runs once, so the plugin instance stays the same through all renders instead
  // of being made anew with each.
  const [plugins] = useState(() => [WheelGesturesPlugin()]);
  return (
    <Carousel opts={{ skipSnaps: true }} plugins={plugins}>
      <CarouselContent className="relay-reviews-track">
        {own && (
          <CarouselItem className="relay-reviews-item">
            <RelayReviewCard event={own} className="relay-review-own" />
          </CarouselItem>
        )}
        {others.slice(0, MAX_OTHERS).map((event) => (
          <CarouselItem key={event.id} className="relay-reviews-item">
            <RelayReviewCard event={event} />
          </CarouselItem>
        ))}
        {others.length > MAX_OTHERS && (
          <CarouselItem className="relay-reviews-item">
            <SecondaryPageLink to={toRelayReviews(relayUrl)} className="relay-reviews-more">
              {t("View more reviews")}
            </SecondaryPageLink>
          </CarouselItem>
        )}
      </CarouselContent>
      {supportsHover() && <CarouselPrevious />}
      {supportsHover() && <CarouselNext />}
    </Carousel>
  );
}
