import { type ReactNode, type Ref, useEffect, useId, useImperativeHandle, useState } from "react";
import { allowOwnScrolling } from "../../ui/menus/menuScrolling.ts";
import "./SuggestionList.css";

export interface SuggestionListHandle {
  /** Whether the list has used the key. */
  onKeyDown: ({ event }: { event: KeyboardEvent }) => boolean;
}

interface SuggestionListProps<Item> {
  ref?: Ref<SuggestionListHandle> | undefined;
  /** What a screen reader calls the list. */
  label: string;
  items: readonly Item[];
  /** Enter takes nothing until one is chosen. */
  isFirstUnmarked?: boolean;
  getKey: (item: Item) => string;
  onPick: (item: Item) => void;
  children: (item: Item) => ReactNode;
}

/** Leaves the page alone: until the list has found its place at the cursor it stands at the page's end. */
function scrollListTo(item: HTMLElement): void {
  const list = item.parentElement;
  if (!list) return;
  const { top, bottom } = item.getBoundingClientRect();
  const view = list.getBoundingClientRect();
  if (top < view.top) list.scrollTop -= view.top - top;
  else if (bottom > view.bottom) list.scrollTop += bottom - view.bottom;
}

/** What one can choose while typing. The cursor stays in the text, whose field tells screen readers what Enter takes. */
export function SuggestionList<Item>(props: SuggestionListProps<Item>) {
  const { ref, label, items, isFirstUnmarked = false, getKey, onPick, children } = props;
  const id = useId();
  const [selected, setSelected] = useState<{ items: readonly Item[]; index: number }>();
  const index = selected?.items === items ? selected.index : isFirstUnmarked ? -1 : 0;
  const select = (next: number) => setSelected({ items, index: (next + items.length) % items.length });

  useImperativeHandle(ref, () => ({
    onKeyDown({ event: { key } }) {
      const item = items[index];
      if (items.length === 0) return false;
      if (key === "ArrowUp") select(Math.max(index, 0) - 1);
      else if (key === "ArrowDown") select(index + 1);
      else if (key === "Enter" && item) onPick(item);
      else return false;
      return true;
    },
  }));

  useEffect(() => {
    const field = document.activeElement;
    if (items.length === 0 || !field) return;
    field.setAttribute("aria-controls", id);
    if (index >= 0) field.setAttribute("aria-activedescendant", `${id}-${index}`);
    return () => {
      field.removeAttribute("aria-controls");
      field.removeAttribute("aria-activedescendant");
    };
  }, [id, items, index]);

  if (items.length === 0) return null;
  return (
    <div
      ref={allowOwnScrolling}
      id={id}
      className="suggestion-list"
      role="listbox"
      aria-label={label}
      onMouseDown={(event) => event.preventDefault()}
    >
      {items.map((item, itemIndex) => (
        <button
          key={getKey(item)}
          id={`${id}-${itemIndex}`}
          ref={(button) => {
            if (itemIndex === index && button) scrollListTo(button);
          }}
          type="button"
          tabIndex={-1}
          className="suggestion-item"
          role="option"
          aria-selected={itemIndex === index}
          onPointerMove={() => itemIndex !== index && select(itemIndex)}
          onClick={() => onPick(item)}
        >
          {children(item)}
        </button>
      ))}
    </div>
  );
}
