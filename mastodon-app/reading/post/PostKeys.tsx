import type { RefObject } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { isTyping } from "../../core/kit/isTyping.ts";
import { hasComposer } from "../../core/shell/LazyCompose.tsx";
import { type ActedPost, createPostActions } from "./postActions.ts";
import type { QuoteOffer } from "./postFacts.ts";

const SCOPE = ".timeline-item, .timeline-item-alt, .status-link, .status-focus";

export interface PostKeysProps extends ActedPost {
  /** The post's element */
  scopeRef: RefObject<HTMLElement>;
  quoteOffer?: QuoteOffer;
  /** Otherwise only its covers open. */
  mayAct: boolean;
}

/** Uncovers the text of a post, or else its media. */
function openCover(scope: Element): void {
  const button =
    scope.querySelector<HTMLElement>(".spoiler-button:not(.spoiling)") ??
    scope.querySelector<HTMLElement>(".spoiler-media-button:not(.spoiling)");
  button?.click();
}

/** Letters act on the post that has the focus. */
export function PostKeys(props: PostKeysProps) {
  const newest = useRef(props);
  newest.current = props;

  useEffect(() => {
    const post = props.scopeRef.current;
    const scope = post?.closest<HTMLElement>(SCOPE) ?? post;
    if (!scope) return;
    function handle(event: KeyboardEvent) {
      const { key, shiftKey, metaKey, ctrlKey, altKey, repeat } = event;
      // A key that is held would like and unlike in turn.
      if (repeat || metaKey || ctrlKey || altKey || event.defaultPrevented || isTyping(event)) return;
      const { facts, quoteOffer, mayAct } = newest.current;
      const actions = createPostActions(newest.current);
      const letter = key.toLowerCase();
      if (letter === "x" && !shiftKey && scope) openCover(scope);
      else if (!mayAct) return;
      else if (letter === "r" && hasComposer()) actions.reply(event);
      else if (shiftKey && letter === "b" && facts.canBoost) actions.toggle("reblogged");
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
  }, []);
  return null;
}
