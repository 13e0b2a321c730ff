import { type ReactNode, type Ref, useImperativeHandle, useState } from "react";
import { allowOwnScrolling } from "../../ui/menus/menuScrolling.ts";
import "./SuggestionList.css";

export interface SuggestionListHandle {
  /** Whether the list has used the key. */
  onKeyDown: ({ event }: { event: KeyboardEvent }) => boolean;
}

interface SuggestionListProps<Item> {
  ref?: Ref<SuggestionListHandle> | undefined;
  items: readonly Item[];
  getKey: (item: Item) => string;
  onPick: (item: Item) => void;
  children: (item: Item) => ReactNode;
}

/** What one can choose while typing. The cursor stays in the text. */
export function SuggestionList<Item>({ ref, items, getKey, onPick, children }: SuggestionListProps<Item>) {
  const [selected, setSelected] = useState({ items, index: 0 });
  const index = selected.items === items ? selected.index : 0;
  const select = (next: number) => setSelected({ items, index: (next + items.length) % items.length });

  useImperativeHandle(ref, () => ({
    onKeyDown({ event: { key } }) {
      const item = items[index];
      if (!item) return false;
      if (key === "ArrowUp") select(index - 1);
      else if (key === "ArrowDown") select(index + 1);
      else if (key === "Enter") onPick(item);
      else return false;
      return true;
    },
  }));

  if (items.length === 0) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the press must not take the cursor out of the text
    <div ref={allowOwnScrolling} className="suggestion-list" onMouseDown={(event) => event.preventDefault()}>
      {items.map((item, itemIndex) => (
        <button
          key={getKey(item)}
          ref={(button) => {
            if (itemIndex === index) button?.scrollIntoView({ block: "nearest" });
          }}
          type="button"
          tabIndex={-1}
          className="suggestion-item"
          aria-current={itemIndex === index || undefined}
          onPointerMove={() => itemIndex !== index && select(itemIndex)}
          onClick={() => onPick(item)}
        >
          {children(item)}
        </button>
      ))}
    </div>
  );
}
