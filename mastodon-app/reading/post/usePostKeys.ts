import type { RefObject } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { hasComposer } from "../../core/shell/LazyCompose.tsx";
import type { PostActions } from "./postActions.ts";
import type { QuoteOffer } from "./postFacts.ts";

const SCOPE = ".timeline-item, .timeline-item-alt, .status-link, .status-focus";

interface PostKeys {
  actions: PostActions;
  quoteOffer?: QuoteOffer;
  canBoost: boolean;
  /** Otherwise only its covers open. */
  mayAct: boolean;
  isActive: boolean;
}

/** Uncovers the text of a post, or else its media. */
function openCover(scope: Element): void {
  const button =
    scope.querySelector<HTMLElement>(".spoiler-button:not(.spoiling)") ??
    scope.querySelector<HTMLElement>(".spoiler-media-button:not(.spoiling)");
  button?.click();
}

/** Letters act on the post that has the focus. */
export function usePostKeys(ref: RefObject<HTMLElement>, keys: PostKeys): void {
  const newest = useRef(keys);
  newest.current = keys;
  const { isActive } = keys;

  useEffect(() => {
    const scope = ref.current?.closest<HTMLElement>(SCOPE) ?? ref.current;
    if (!scope || !isActive) return;
    function handle(event: KeyboardEvent) {
      const { key, shiftKey, metaKey, ctrlKey, altKey, target } = event;
      if (metaKey || ctrlKey || altKey || event.defaultPrevented) return;
      if (target instanceof Element && target.closest("input, textarea, select, [contenteditable]")) return;
      const { actions, quoteOffer, canBoost, mayAct } = newest.current;
      const letter = key.toLowerCase();
      if (letter === "x" && !shiftKey && scope) openCover(scope);
      else if (!mayAct) return;
      else if (letter === "r" && hasComposer()) actions.reply(event);
      else if (shiftKey && letter === "b" && canBoost) actions.toggle("reblogged");
      else if (shiftKey) return;
      else if (letter === "f" || letter === "l") actions.toggle("favourited");
      else if (letter === "d") actions.toggle("bookmarked");
      else if (letter === "q" && hasComposer()) actions.quote(quoteOffer);
      else return;
      event.preventDefault();
    }
    // An open post is meant as long as no other one beside it has the focus.
    const deck = scope.closest(".hero")?.closest<HTMLElement>(".status-deck");
    const handleOnDeck = (event: KeyboardEvent) => event.target === deck && handle(event);
    scope.addEventListener("keydown", handle);
    deck?.addEventListener("keydown", handleOnDeck);
    return () => {
      scope.removeEventListener("keydown", handle);
      deck?.removeEventListener("keydown", handleOnDeck);
    };
  }, [isActive]);
}
