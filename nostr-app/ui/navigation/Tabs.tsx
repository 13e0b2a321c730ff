import { SlidersHorizontal } from "lucide-react";
import {
  Children,
  Fragment,
  isValidElement,
  type ReactNode,
  startTransition,
  useEffect,
  useLayoutEffect,
  useOptimistic,
  useRef,
  useState,
} from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useDeepBrowsing } from "./DeepBrowsing.tsx";
import "./Tabs.css";

export interface TabDescriptor<Value extends string = string> {
  value: Value;
  /** A message key, unless the user has named the tab. */
  label: string;
  isOwnName?: boolean;
  count?: number;
  /** There is something new behind it. */
  dot?: boolean;
}

interface TabsProps<Value extends string> {
  tabs: readonly TabDescriptor<Value>[];
  value: Value;
  onTabChange: (value: Value) => void;
  onCustomize?: () => void;
  /** Controls for the list, at the end of the strip. */
  options?: ReactNode;
  /** Keeps the strip in view however far the user reads. */
  active?: boolean;
}

const MAX_COUNT = 99;
/** The bar under a tab is so much narrower at both sides. */
const INSET_PX = 12;

export function hasContent(node: ReactNode): boolean {
  return Children.toArray(node).some((child) =>
    isValidElement<{ children?: ReactNode }>(child) && child.type === Fragment
      ? hasContent(child.props.children)
      : isValidElement(child),
  );
}

/** The strip under the title bar that chooses what a list shows. Further down it makes room while the user reads on. */
export function Tabs<Value extends string>({
  tabs,
  value,
  onTabChange,
  onCustomize,
  options,
  active = false,
}: TabsProps<Value>) {
  const t = useMessages();
  const { marker, isStuck } = useStuck();
  const { deepBrowsing } = useDeepBrowsing();
  // The tab answers to the press at once, its list is drawn after that.
  const [shownValue, showAtOnce] = useOptimistic(value);
  const { list, indicator } = useIndicator(tabs, shownValue);

  function choose(tab: Value) {
    startTransition(() => {
      showAtOnce(tab);
      onTabChange(tab);
    });
  }
  return (
    <>
      <div ref={marker} />
      <div className="page-tabs" data-away={(isStuck && deepBrowsing && !active) || undefined}>
        <div ref={list} className="page-tabs-list" role="tablist">
          {tabs.map(({ value: tab, label, isOwnName = false, count = 0, dot = false }) => (
            <button
              key={tab}
              type="button"
              role="tab"
              className="page-tab"
              aria-selected={tab === shownValue}
              data-dot={dot || undefined}
              onClick={() => choose(tab)}
            >
              {isOwnName ? label : t(label)}
              {count > 0 && <small>{count > MAX_COUNT ? `${MAX_COUNT}+` : count}</small>}
            </button>
          ))}
          <div ref={indicator} className="page-tabs-indicator" />
        </div>
        {onCustomize && (
          <button
            type="button"
            className="page-tab page-tab-customize"
            title={t("Customize tabs")}
            aria-label={t("Customize tabs")}
            onClick={onCustomize}
          >
            <SlidersHorizontal aria-hidden />
          </button>
        )}
        {hasContent(options) && <div className="page-tabs-options">{options}</div>}
      </div>
    </>
  );
}

/** Not under the end of the row, which fades as far as its padding reaches. */
function bringIntoView(tab: HTMLElement, row: HTMLElement): void {
  const { left, right } = row.getBoundingClientRect();
  const { paddingLeft, paddingRight } = getComputedStyle(row);
  const before = tab.getBoundingClientRect().left - left - Number.parseFloat(paddingLeft);
  const after = tab.getBoundingClientRect().right - right + Number.parseFloat(paddingRight);
  if (before < 0) row.scrollBy({ left: before, behavior: "smooth" });
  if (after > 0) row.scrollBy({ left: after, behavior: "smooth" });
}

/** Moves the bar below the chosen tab, whenever that changes its place or its size, and brings both into view. */
function useIndicator(tabs: readonly TabDescriptor[], value: string) {
  const list = useRef<HTMLDivElement>(null);
  const indicator = useRef<HTMLDivElement>(null);
  const broughtValue = useRef("");

  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs, and another choice, move it too
  useLayoutEffect(() => {
    const row = list.current;
    if (!row) return;
    const measure = () => {
      const tab = row.querySelector<HTMLElement>('[aria-selected="true"]');
      if (!indicator.current) return;
      const { offsetLeft = 0, offsetWidth = 0 } = tab ?? {};
      if (tab && broughtValue.current !== value) bringIntoView(tab, row);
      broughtValue.current = value;
      indicator.current.style.left = `${offsetLeft + INSET_PX}px`;
      indicator.current.style.width = `${Math.max(0, offsetWidth - 2 * INSET_PX)}px`;
    };
    // Tells of the first sizes too, before they are painted, and of those of a page that comes back.
    const observer = new ResizeObserver(measure);
    for (const tab of row.children) if (tab !== indicator.current) observer.observe(tab);
    return () => observer.disconnect();
  }, [tabs, value]);

  return { list, indicator };
}

/** Whether the strip has left its place in the page, which `marker` marks, and stays at the top. */
function useStuck() {
  const marker = useRef<HTMLDivElement>(null);
  const [isStuck, setIsStuck] = useState(false);
  useEffect(() => {
    if (!marker.current) return;
    const observer = new IntersectionObserver((entries) => {
      const entry = entries.at(-1);
      if (entry) setIsStuck(!entry.isIntersecting && entry.boundingClientRect.top < window.innerHeight / 2);
    });
    observer.observe(marker.current);
    return () => observer.disconnect();
  }, []);
  return { marker, isStuck };
}
