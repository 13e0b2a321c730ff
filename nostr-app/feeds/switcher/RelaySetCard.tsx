/*
 * Draws a relay set as a card with two separate buttons: one for choosing the set, one for
 * unfolding the list of its relays. The parent holds the selection and learns of a press through a
 * callback, while the card itself remembers whether it is unfolded. The toggle and the list of
 * urls are exported for use without the card.
 */
import { ChevronDown, Folder } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { RelaySet } from "../../services/relays/relaySet.ts";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import "./RelaySetCard.css";

interface RelaySetCardProps {
  relaySet: RelaySet;
  select: boolean;
  /** Gets the opposite of `select`. */
  onSelectChange: (isSelected: boolean) => void;
}

/** A set of relays that can be chosen, and looked into without choosing it. */
export function RelaySetCard({ relaySet, select, onSelectChange }: RelaySetCardProps) {
  const t = useMessages();
  // Kept apart from `select`, so looking into a set neither chooses it nor closes the menu around
  // it. Each card starts folded.
  const [isExpanded, setIsExpanded] = useState(false);
  const { name, relayUrls } = relaySet;
  return (
    <div className="relay-set" data-selected={select || undefined}>
      <div className="relay-set-head">
        <button
          type="button"
          className="relay-set-name"
          aria-pressed={select}
          onClick={() => onSelectChange(!select)}
        >
          <Folder aria-hidden />
          <span dir="auto">{name}</span>
        </button>
        <RelayCountToggle
          label={t("n relays", { n: relayUrls.length })}
          expand={isExpanded}
          onExpandChange={setIsExpanded}
        />
      </div>
      {isExpanded && <RelayUrlList urls={relayUrls} />}
    </div>
  );
}

interface RelayCountToggleProps {
  label: string;
  expand: boolean;
  onExpandChange: (isExpanded: boolean) => void;
}

/**
 * Holds no state: it reports the opposite of `expand`, and the owner must pass the new value back.
 */
export const RelayCountToggle = ({ label, expand, onExpandChange }: RelayCountToggleProps) => (
  <button
    type="button"
    className="relay-count"
    aria-expanded={expand}
    onClick={(event) => {
      // Keeps the click from reaching a clickable element around the toggle, which would otherwise
      // react to the unfolding too.
      event.stopPropagation();
      onExpandChange(!expand);
    }}
  >
    {label}
    <ChevronDown aria-hidden />
  </button>
);

export function RelayUrlList({ urls }: { urls?: readonly string[] | undefined }) {
  // No list draws nothing, whereas an empty one gives an empty `ul`. The urls serve as keys below
  // and so should be unique.
  if (!urls) return null;
  return (
    <ul className="relay-urls">
      {urls.map((url) => (
        <li key={url}>
          <RelayIcon url={url} />
          <span>{url}</span>
        </li>
      ))}
    </ul>
  );
}
