import { Languages } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { Highlights, LongFormArticle, ShortTextNote } from "nostr-tools/kinds";
import { type MouseEvent, useState } from "react";
import { useTranslation } from "../../providers/contexts/TranslationContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { useTranslationOffer } from "../../providers/translation/useTranslationOffer.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { toTranslationSettings } from "../../services/links.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import { tellTranslationFailure } from "./tellTranslationFailure.ts";
import "./TranslateButton.css";

const TRANSLATABLE_KINDS: readonly number[] = [
  ShortTextNote,
  Highlights,
  AdditionalKind.COMMENT,
  AdditionalKind.PICTURE,
  AdditionalKind.POLL,
  AdditionalKind.RELAY_REVIEW,
];
/** What the service answers when the account has used up what it has paid for. */
const NO_BALANCE = "Insufficient balance.";

interface TranslateButtonProps {
  event: NostrEvent;
  /** Articles are translated only where they are read whole. */
  showFull?: boolean;
  className?: string;
}

/** Switches a note in another language between its own words and the translation. */
export function TranslateButton({ event, showFull = false, className }: TranslateButtonProps) {
  const isTranslatable = event.kind === LongFormArticle ? showFull : TRANSLATABLE_KINDS.includes(event.kind);
  const hasOffer = useTranslationOffer(isTranslatable ? event.content : undefined);
  return hasOffer ? <TranslateSwitch event={event} className={className} /> : null;
}

function TranslateSwitch({ event, className }: { event: NostrEvent; className: string | undefined }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { translateEvent, showOriginalEvent } = useTranslation();
  const isTranslated = useTranslatedEvent(event.id) !== null;
  const [isTranslating, setIsTranslating] = useState(false);

  async function handleClick(click: MouseEvent) {
    click.stopPropagation();
    if (isTranslated) return showOriginalEvent(event.id);
    setIsTranslating(true);
    const { href } = window.location;
    try {
      await translateEvent(event);
    } catch (error) {
      const reason = tellTranslationFailure(error);
      // Whoever has gone on meanwhile stays there.
      if (reason === NO_BALANCE && window.location.href === href) push(toTranslationSettings());
    } finally {
      setIsTranslating(false);
    }
  }

  const title = t(isTranslated ? "Show original" : "Translate");
  return (
    <Button
      variant="ghost"
      size="icon"
      className={joinClasses("translate-button", className)}
      title={title}
      aria-label={title}
      aria-pressed={isTranslated}
      aria-busy={isTranslating}
      disabled={isTranslating}
      onClick={handleClick}
    >
      {isTranslating ? <Spinner /> : <Languages aria-hidden />}
    </Button>
  );
}
