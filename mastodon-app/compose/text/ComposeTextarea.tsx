import type { TextareaHTMLAttributes } from "preact";
import { forwardRef } from "preact/compat";
import { useEffect, useImperativeHandle, useLayoutEffect, useRef } from "preact/hooks";
import { useResizeObserver } from "../../core/kit/view/useResizeObserver.ts";
import { isComposingKey } from "../../core/util/isComposingKey.ts";
import { autoResizeTextarea } from "./autoResizeTextarea.ts";
import { continueList } from "./continueList.ts";
import { detectPostLanguages } from "./detectPostLanguages.ts";
import { SuggestionExpander, type SuggestionExpanderHandle } from "./SuggestionExpander.tsx";
import { TextMirror } from "./TextMirror.ts";
import type { Trigger } from "./triggers.ts";
import "./ComposeTextarea.css";

const LANGUAGE_DELAY_MS = 2000;

export interface ComposeTextareaProps extends TextareaHTMLAttributes<HTMLTextAreaElement> {
  value: string;
  /** Where the server's limit is known, what lies beyond it is marked. */
  maxCharacters?: number;
  onTrigger?: (trigger: Trigger) => void;
}

/** The text of a post. It grows, marks what will become a link, continues lists and offers names while one types. */
export const ComposeTextarea = forwardRef<HTMLTextAreaElement, ComposeTextareaProps>(function ComposeTextarea(
  { maxCharacters, onTrigger, value, ...attributes },
  ref,
) {
  const field = useRef<HTMLTextAreaElement>(null);
  const mirrorElement = useRef<HTMLDivElement>(null);
  const mirror = useRef<TextMirror | undefined>(undefined);
  const expander = useRef<SuggestionExpanderHandle>(null);
  const newestTrigger = useRef(onTrigger);
  newestTrigger.current = onTrigger;
  useImperativeHandle(ref, () => field.current as HTMLTextAreaElement, []);

  useLayoutEffect(() => {
    const made = new TextMirror(mirrorElement.current);
    mirror.current = made;
    return () => made.stop();
  }, []);

  // Also for texts that don't come from the keyboard.
  useLayoutEffect(() => {
    autoResizeTextarea(field.current);
    mirror.current?.refresh(value, maxCharacters);
  }, [value, maxCharacters]);

  useEffect(() => {
    if (!value) return;
    const timer = setTimeout(async () => {
      const text = mirror.current?.getPlainText();
      const languages = text ? await detectPostLanguages(text).catch(() => undefined) : undefined;
      if (languages) newestTrigger.current?.({ name: "auto-detect-language", languages });
    }, LANGUAGE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [value]);

  useResizeObserver({
    ref: field,
    box: "border-box",
    onResize: ({ height }) => expander.current?.setStyle({ minHeight: `${height}px` }),
  });

  function handleKeyDown(event: KeyboardEvent & { currentTarget: HTMLTextAreaElement }) {
    const { key, ctrlKey, metaKey, currentTarget } = event;
    mirror.current?.follow(currentTarget);
    if (key !== "Enter" || ctrlKey || metaKey || isComposingKey(event) || expander.current?.activated())
      return;
    if (continueList(currentTarget)) event.preventDefault();
  }

  return (
    <SuggestionExpander
      ref={expander}
      keys="@ ＠ # ＃ :"
      class="compose-field-container"
      onTrigger={onTrigger}
    >
      <div ref={mirrorElement} class="compose-highlight" aria-hidden dir="auto" />
      <textarea
        autoCapitalize="sentences"
        autoComplete="on"
        autoCorrect="on"
        spellcheck
        dir="auto"
        rows={6}
        cols={50}
        {...attributes}
        ref={field}
        class="compose-field"
        name="status"
        value={value}
        onKeyDown={handleKeyDown}
        onScroll={({ currentTarget }) => mirror.current?.follow(currentTarget)}
        onPaste={({ clipboardData }) => {
          const url = clipboardData?.getData("text/plain").trim();
          if (url) onTrigger?.({ name: "pasted-link", url });
        }}
      />
    </SuggestionExpander>
  );
});
