import { Search, X } from "lucide-react";
import { type ComponentProps, type RefObject, useRef } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../joinClasses.ts";
import { getFieldDirection } from "./getFieldDirection.ts";
import "./SearchInput.css";

interface SearchInputProps extends Omit<ComponentProps<"input">, "value" | "onChange" | "ref"> {
  value: string;
  onChange: (value: string) => void;
  ref?: RefObject<HTMLInputElement | null>;
}

/** A field for a search, with a button that empties it. */
export function SearchInput({ value, onChange, className, ref, ...props }: SearchInputProps) {
  const t = useMessages();
  const own = useRef<HTMLInputElement>(null);
  const input = ref ?? own;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a press beside the text begins typing, as in any field
    <div className={joinClasses("search-input", className)} onClick={() => input.current?.focus()}>
      <Search aria-hidden />
      <input
        ref={input}
        name="search-input"
        type="text"
        autoComplete="off"
        {...props}
        dir={getFieldDirection({ dir: "auto", value })}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {value && (
        <button
          type="button"
          aria-label={t("Clear")}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onChange("")}
        >
          <X aria-hidden />
        </button>
      )}
    </div>
  );
}
