/*
 * Holds the top row that the emoji and the GIF picker share: a toolbar of tabs, or a back button
 * with a search field. Nothing here keeps state. The text lives with the caller, which gets each
 * change through onChange and swaps one row for the other.
 */
import { ArrowLeft, Search, X } from "lucide-react";
import type { ComponentProps } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Input } from "../../ui/controls/TextFields.tsx";
import "./PickerHeader.css";

interface EmojiSearchInputProps {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
  autoFocus?: boolean;
}

export function EmojiSearchInput({ value, onChange, placeholder, autoFocus }: EmojiSearchInputProps) {
  const t = useMessages();
  return (
    <div className="picker-search">
      <Search aria-hidden />
      <Input
        ref={(input) => {
          // React also calls a ref with null when the input goes, hence the check. With
          // preventScroll the page doesn't jump to the field as it takes the focus.
          if (autoFocus) input?.focus({ preventScroll: true });
        }}
        type="text"
        enterKeyHint="search"
        value={value}
        placeholder={placeholder}
        aria-label={placeholder}
        onChange={(event) => onChange(event.target.value)}
      />
      {value && (
        <button type="button" aria-label={t("Clear")} onClick={() => onChange("")}>
          <X aria-hidden />
        </button>
      )}
    </div>
  );
}

/** In place of a picker's tabs while one searches. */
export function PickerSearchHeader({ onBack, ...props }: EmojiSearchInputProps & { onBack: () => void }) {
  const t = useMessages();
  return (
    <div className="picker-header">
      <Button variant="ghost" size="icon" aria-label={t("Back")} onClick={onBack}>
        <ArrowLeft className="picker-back" aria-hidden />
      </Button>
      <EmojiSearchInput {...props} />
    </div>
  );
}

export const PickerTabs = (props: ComponentProps<"div">) => (
  <div className="picker-header picker-tabs" role="toolbar" {...props} />
);

/**
 * The button's own title is optional. It is replaced by a required one, because the tabs show
 * icons and have no other name.
 */
interface PickerTabProps extends Omit<ComponentProps<"button">, "title"> {
  title: string;
  isActive?: boolean;
}

/**
 * Without isActive there is no aria-pressed at all, which makes the search tab a plain button and
 * not a toggle. Props from the caller come last and win over those set here.
 */
export function PickerTab({ title, isActive, ...props }: PickerTabProps) {
  return (
    <button
      type="button"
      className="picker-tab"
      title={title}
      aria-label={title}
      aria-pressed={isActive}
      {...props}
    />
  );
}
