import { Selection, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import { EMBEDDED_EVENT_REGEX } from "../../services/constants/patterns.ts";

/**
 * A quote is a code of several lines, which fills most of a new post's text on a phone. Whoever presses on it wants to
 * write, and a word within it would end the quote: the cursor goes to the line above.
 */
export function keepQuoteWhole(view: EditorView, position: number): boolean {
  const { doc, tr } = view.state;
  const place = doc.resolve(position);
  const line = place.parent.textBetween(0, place.parent.content.size, "\n", "\n");
  const quote = [...line.matchAll(EMBEDDED_EVENT_REGEX)].find(
    ({ index, 0: code }) => index < place.parentOffset && place.parentOffset < index + code.length,
  );
  if (!quote) return false;
  const lineAbove = quote.index === 0 && Selection.findFrom(doc.resolve(place.before()), -1, true);
  view.dispatch(tr.setSelection(lineAbove || TextSelection.create(doc, place.start() + quote.index)));
  return true;
}
