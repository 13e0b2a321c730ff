import { type FocusEvent, type KeyboardEvent, memo, useEffect, useRef, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { CatalogEmoji } from "../../services/emoji/emojiCatalog.ts";
import { type EmojiInfo, getEmojiKey } from "../../services/events/emojis.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { watchNearness } from "../../ui/lists/nearness.ts";
import { allowOwnScrolling } from "../../ui/menus/menuScrolling.ts";
import "./EmojiGrid.css";

const COLUMNS = 8;
const CELL_HEIGHT = 44;

/** Characters of the catalogue, custom emoji, or both as they were used. */
export type EmojiSection = { id: string; label: string } & (
  | { type: "native"; items: CatalogEmoji[] }
  | { type: "custom"; items: EmojiInfo[] }
  | { type: "mixed"; items: (string | EmojiInfo)[] }
);

type EmojiPick = (emoji: string | EmojiInfo) => void;

interface EmojiGridProps {
  sections: EmojiSection[];
  /** From 0, which is none, to 5. */
  skinTone: number;
  onPick: EmojiPick;
  /** Stands below what there is, or alone. */
  notice?: string | undefined;
}

const STEPS: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
};

const getCells = (grid: Element) => Array.from(grid.querySelectorAll<HTMLElement>(".emoji-cell"));

const getStops = (grid: Element) => grid.querySelectorAll('.emoji-cell[tabindex="0"]');

/** All cells are one stop for the Tab key; arrows lead from cell to cell. */
function useArrowKeys() {
  const grid = useRef<HTMLElement>(null);
  // The cell that was the stop can be gone with what a search had found before.
  useEffect(() => {
    if (!grid.current || getStops(grid.current).length > 0) return;
    getCells(grid.current)[0]?.setAttribute("tabindex", "0");
  });
  return {
    onFocus({ currentTarget, target }: FocusEvent<HTMLElement>) {
      if (!target.classList.contains("emoji-cell")) return;
      for (const stop of getStops(currentTarget)) stop.setAttribute("tabindex", "-1");
      target.setAttribute("tabindex", "0");
      grid.current = currentTarget;
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const step = STEPS[event.key];
      if (!step || !(event.target instanceof HTMLElement)) return;
      const isMirrored = Math.abs(step) === 1 && getComputedStyle(event.currentTarget).direction === "rtl";
      const cells = getCells(event.currentTarget);
      const next = cells[cells.indexOf(event.target) + (isMirrored ? -step : step)];
      event.preventDefault();
      next?.focus();
    },
  };
}

export function EmojiGrid({ sections, skinTone, onPick, notice }: EmojiGridProps) {
  const t = useMessages();
  const keys = useArrowKeys();
  if (sections.every(({ items }) => items.length === 0)) {
    return <p className="emoji-grid-empty">{notice ?? t("No emojis found")}</p>;
  }
  return (
    <div ref={allowOwnScrolling} className="emoji-grid" {...keys}>
      {sections.map((section, index) => (
        <EmojiGridSection
          key={section.id}
          section={section}
          skinTone={skinTone}
          onPick={onPick}
          index={index}
        />
      ))}
      {notice && <p className="emoji-grid-empty">{notice}</p>}
    </div>
  );
}

interface EmojiGridSectionProps extends Pick<EmojiGridProps, "skinTone" | "onPick"> {
  section: EmojiSection;
  index: number;
}

const EmojiGridSection = memo(function EmojiGridSection(props: EmojiGridSectionProps) {
  const { section, skinTone, onPick, index: place } = props;
  const box = useRef<HTMLElement>(null);
  // The first ones fill the view. The many others are drawn when somebody comes near them.
  const [isDrawn, setIsDrawn] = useState(place < 2);
  useEffect(() => {
    if (isDrawn || !box.current) return;
    return watchNearness(box.current, ({ isIntersecting }) => isIntersecting && setIsDrawn(true));
  }, [isDrawn]);
  const getTabIndex = (index: number) => (place === 0 && index === 0 ? 0 : -1);
  return (
    <section ref={box} aria-label={section.label || undefined}>
      {section.label && <h3>{section.label}</h3>}
      <div
        className="emoji-cells"
        style={{ minHeight: Math.ceil(section.items.length / COLUMNS) * CELL_HEIGHT }}
      >
        {isDrawn &&
          (section.type === "native"
            ? section.items.map((native, index) => (
                <EmojiButton
                  key={native.hexcode}
                  emoji={native.skins?.[skinTone - 1] ?? native.char}
                  label={native.label}
                  tabIndex={getTabIndex(index)}
                  onClick={onPick}
                />
              ))
            : section.items.map((emoji, index) => (
                <EmojiButton
                  key={getEmojiKey(emoji)}
                  emoji={emoji}
                  tabIndex={getTabIndex(index)}
                  onClick={onPick}
                />
              )))}
      </div>
    </section>
  );
});

interface EmojiButtonProps {
  emoji: string | EmojiInfo;
  label?: string;
  tabIndex: number;
  onClick: EmojiPick;
}

function EmojiButton({ emoji, label, tabIndex, onClick }: EmojiButtonProps) {
  const isNative = typeof emoji === "string";
  return (
    <button
      type="button"
      className="emoji-cell"
      tabIndex={tabIndex}
      title={isNative ? label : `:${emoji.shortcode}:`}
      aria-label={isNative ? label : emoji.shortcode}
      onClick={() => onClick(emoji)}
    >
      {isNative ? emoji : <Emoji emoji={emoji} classNames={{ img: "emoji-cell-picture" }} />}
    </button>
  );
}
