import { Star } from "lucide-react";
import { joinClasses } from "./joinClasses.ts";
import "./StarRating.css";

const PLACES = [1, 2, 3, 4, 5];

/** Five stars, as many of them full as the number says to the nearest whole. */
export function StarRating({ stars, className }: { stars: number; className?: string }) {
  const fullCount = Math.round(stars);
  return (
    <span className={joinClasses("star-rating", className)} role="img" aria-label={`${fullCount} / 5`}>
      {PLACES.map((place) => (
        <Star key={place} data-full={place <= fullCount || undefined} aria-hidden />
      ))}
    </span>
  );
}
