import {
  type ReactNode,
  type Ref,
  type UIEvent,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useState,
} from "react";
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

/** Some people have a thousand emoji: so many are drawn at first, and half as many more wherever somebody comes to an end. */
const DRAWN_COUNT = 100;

interface Part {
  from: number;
  /** The first one after it. */
  to: number;
}

/** The part to draw so that it holds the item at `index`, too. What lies next to the drawn part joins it. */
function reach(index: number, part: Part, count: number): Part {
  if (index >= part.from && index < part.to) return part;
  const from = Math.max(0, Math.min(index - DRAWN_COUNT / 2, count - DRAWN_COUNT));
  const to = from + DRAWN_COUNT;
  const isNext = index === part.to || index === part.from - 1;
  return isNext ? { from: Math.min(from, part.from), to: Math.max(to, part.to) } : { from, to };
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
  const [state, setState] = useState<Part & { items: readonly Item[]; index: number }>();
  const { index, ...part } =
    state?.items === items ? state : { index: isFirstUnmarked ? -1 : 0, from: 0, to: DRAWN_COUNT };

  function select(next: number) {
    const found = (next + items.length) % items.length;
    setState({ items, index: found, ...reach(found, part, items.length) });
  }

  function handleScroll({ currentTarget: list }: UIEvent<HTMLElement>) {
    const [above, below] = [list.scrollTop, list.scrollHeight - list.clientHeight - list.scrollTop];
    const isAtStart = part.from > 0 && above < list.clientHeight;
    const isAtEnd = part.to < items.length && below < list.clientHeight;
    if (!isAtStart && !isAtEnd) return;
    setState({ items, index, ...reach(isAtEnd ? part.to : part.from - 1, part, items.length) });
  }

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

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins at its top
  useLayoutEffect(() => {
    const item = document.getElementById(`${id}-${index}`);
    if (item) scrollListTo(item);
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
      onScroll={handleScroll}
    >
      {items.slice(part.from, part.to).map((item, position) => {
        const itemIndex = part.from + position;
        return (
          <button
            key={getKey(item)}
            id={`${id}-${itemIndex}`}
            type="button"
            tabIndex={-1}
            className="suggestion-item"
            role="option"
            aria-selected={itemIndex === index}
            aria-setsize={items.length}
            aria-posinset={itemIndex + 1}
            onPointerMove={() => itemIndex !== index && select(itemIndex)}
            onClick={() => onPick(item)}
          >
            {children(item)}
          </button>
        );
      })}
    </div>
  );
}
