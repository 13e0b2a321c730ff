import type { RefObject } from "preact";
import { useContext, useLayoutEffect } from "preact/hooks";
import { RestingContext } from "../../core/kit/sheets/useCloseWatcher.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";

const FOCUS_DELAY_MS = 300;

/** Puts the cursor where writing goes on, as soon as the form has its text and whenever it comes back into view. */
export function useTextFocus(text: RefObject<HTMLTextAreaElement>, form: ComposeForm): void {
  // Not from the state, which the composer hears of before its sheet can be written in again.
  const minimized = useContext(RestingContext);
  const { isFilled } = form;

  useLayoutEffect(() => {
    const caret = form.caret ?? form.state.status.length;
    text.current?.setSelectionRange(caret, caret);
  }, [isFilled]);

  // At once, because people type on, and again when the sheet has come to rest.
  useLayoutEffect(() => {
    if (minimized || !isFilled) return;
    const takeKeyboard = () => {
      // Whoever already writes into another field goes on there.
      if (!document.activeElement?.matches("input, textarea, select")) text.current?.focus();
    };
    takeKeyboard();
    // A minimised sheet can be written in a moment later.
    const timers = [0, FOCUS_DELAY_MS].map((delay) => setTimeout(takeKeyboard, delay));
    return () => timers.forEach(clearTimeout);
  }, [minimized, isFilled]);
}
