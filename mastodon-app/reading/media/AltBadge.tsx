/*
 * Draws the small button that marks described media. A press puts the description into shared
 * state, from where a dialog can show it.
 */
import { t } from "../../core/i18n/t.ts";
import { states } from "../../core/state/states.ts";

export interface AltBadgeProps {
  alt?: string | null;
  lang?: string | null;
  /** Which of several pictures it describes */
  index?: number;
}

/** Opens a description without opening the picture. */
export function showDescription(event: Event, alt: string, lang?: string | null): void {
  event.preventDefault();
  // The badge lies within links and pressable boxes, which would otherwise take the press too.
  event.stopPropagation();
  const { currentTarget: pressed } = event;
  // Read from the class of a surrounding post; without such an ancestor it counts as not private.
  const isPrivate = pressed instanceof Element && pressed.closest(".visibility-direct") !== null;
  states.showMediaAlt = { alt, lang, isPrivate };
}

export function AltBadge({ alt, lang, index }: AltBadgeProps) {
  // A description of nothing but spaces gets no badge.
  if (!alt?.trim()) return null;
  return (
    <button
      type="button"
      class="alt-badge clickable"
      title={t("Media description")}
      onClick={(event) => showDescription(event, alt, lang)}
    >
      ALT{index ? <sup>{index}</sup> : null}
    </button>
  );
}
