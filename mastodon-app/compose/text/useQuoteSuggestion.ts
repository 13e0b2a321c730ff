/*
 * Holds one found post between the paste that led to it and the user's answer. look fills it after
 * a slow search, accept turns it into the form's quote and takes the link out of the text, and
 * dismiss drops it.
 */
import type { RefObject } from "preact";
import { useState } from "preact/hooks";
import { withViewTransition } from "../../core/kit/view/withViewTransition.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import { canHaveQuote, type FoundQuote, findQuote } from "./findQuote.ts";
import { replaceText } from "./insertTextAtCursor.ts";

/** Offers to quote the post whose address was pasted. */
export function useQuoteSuggestion(
  form: ComposeForm,
  text: RefObject<HTMLTextAreaElement>,
  isOpen: () => boolean,
) {
  const [found, setFound] = useState<FoundQuote | null>(null);

  async function look(url: string) {
    const quote = await findQuote(form, url);
    if (quote && isOpen()) setFound(quote);
  }

  function accept() {
    setFound(null);
    // found is still this render's value after the reset. The form may have gained a poll or a
    // picture since the offer.
    if (!found || !canHaveQuote(form)) return;
    const field = text.current;
    // Searches backwards from the caret, so of two equal links the nearer one before it goes.
    const start = field?.value.lastIndexOf(found.url, field.selectionStart) ?? -1;
    if (field && start >= 0) replaceText(field, start, start + found.url.length, "");
    const take = () => form.change({ quote: found.status, quoteLink: null });
    if (form.activeQuote) take();
    else withViewTransition(take);
    field?.focus();
  }

  return { found, look, accept, dismiss: () => setFound(null) };
}
