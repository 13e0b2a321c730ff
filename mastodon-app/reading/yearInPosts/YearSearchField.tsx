/*
 * A search field whose text lives in the input element itself, not in state. Typing reports the
 * text after a short pause and submitting reports it at once, both through `onSearch`; the parent
 * reaches back in through the handle on the ref.
 */
import { forwardRef } from "preact/compat";
import { useEffect, useImperativeHandle, useRef } from "preact/hooks";
import { isComposingKey } from "../../core/util/isComposingKey.ts";

const DEBOUNCE_MS = 150;

export interface YearSearchFieldHandle {
  focus: () => void;
  setValue: (value: string) => void;
  isFocused: () => boolean;
}

interface YearSearchFieldProps {
  searchQuery: string;
  onSearch: (query: string) => void;
  placeholder?: string;
  /** Escape in an empty field */
  onEscape: () => void;
}

export const YearSearchField = forwardRef<YearSearchFieldHandle, YearSearchFieldProps>(
  ({ searchQuery, onSearch, placeholder = "Search posts…", onEscape }, ref) => {
    const field = useRef<HTMLInputElement>(null);
    const timer = useRef<ReturnType<typeof setTimeout>>();
    // A report still waiting when the field goes away must not reach the parent.
    useEffect(() => () => clearTimeout(timer.current), []);
    useImperativeHandle(ref, () => ({
      focus: () => field.current?.focus(),
      // Setting the value by code fires no input event, so `onSearch` isn't called; the caller has
      // to change its query itself.
      setValue(value) {
        if (field.current) field.current.value = value;
      },
      isFocused: () => document.activeElement === field.current,
    }));

    return (
      <form
        class="year-search"
        onSubmit={(event) => {
          event.preventDefault();
          // Otherwise the waiting report would follow this one and search a second time.
          clearTimeout(timer.current);
          onSearch(field.current?.value.trim() ?? "");
        }}
      >
        <input
          ref={field}
          type="search"
          name="q"
          defaultValue={searchQuery}
          placeholder={placeholder}
          aria-label={placeholder}
          dir="auto"
          autocomplete="off"
          autocorrect="off"
          autocapitalize="off"
          spellcheck={false}
          enterkeyhint="search"
          onInput={({ currentTarget }) => {
            const { value } = currentTarget;
            // Each input starts the wait again: keys at 0, 100 and 200 ms give one report, at
            // about 350 ms.
            clearTimeout(timer.current);
            timer.current = setTimeout(() => onSearch(value), DEBOUNCE_MS);
          }}
          onKeyDown={(event) => {
            // Spaces alone count as empty. Escape that belongs to an input method's composition
            // doesn't leave the field.
            const isEmpty = !event.currentTarget.value.trim();
            if (event.key === "Escape" && isEmpty && !isComposingKey(event)) onEscape();
          }}
        />
      </form>
    );
  },
);
