import { Copy, Highlighter } from "lucide-react";
import { type MouseEvent, type RefObject, useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { copyText } from "../../providers/copyText.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import { Button } from "../../ui/controls/Button.tsx";
import "./SelectionHighlightPopover.css";

/** The browser settles a selection only after the release. */
const SELECTION_SETTLES_MS = 10;
const DISTANCE_ABOVE = 48;

/** What stands in a card inside the text, a quoted note above all, are somebody else's words. */
function isSelectionOf(container: Element, { commonAncestorContainer: place }: Range): boolean {
  const element = place instanceof Element ? place : place.parentElement;
  const card = element?.closest("[data-clickable-card]");
  return container.contains(place) && !(card && card !== container && container.contains(card));
}

interface SelectedText {
  text: string;
  x: number;
  y: number;
}

function readSelection(container: Element | null): SelectedText | undefined {
  const selection = window.getSelection();
  const text = selection?.toString().trim();
  if (!selection || !text || selection.rangeCount === 0) return undefined;
  const range = selection.getRangeAt(0);
  if (container && !isSelectionOf(container, range)) return undefined;
  const { top, left, width } = range.getBoundingClientRect();
  return { text, x: left + width / 2, y: top - DISTANCE_ABOVE };
}

/** Above the selection, as far as that is in view. */
const getPlace = ({ x, y }: SelectedText) => ({
  left: `clamp(7rem, ${x}px, 100vw - 7rem)`,
  top: `max(var(--s2), ${y}px)`,
});

interface SelectionHighlightPopoverProps {
  /** Without it the text can only be copied. */
  onHighlight?: ((text: string) => void) | undefined;
  /** Without it every selection on the page counts. */
  containerRef?: RefObject<HTMLElement | null>;
}

/** Offers to highlight or copy what somebody selects. */
export function SelectionHighlightPopover({ onHighlight, containerRef }: SelectionHighlightPopoverProps) {
  const t = useMessages();
  const popover = useRef<HTMLDivElement>(null);
  const [selected, setSelected] = useState<SelectedText>();

  useEffect(() => {
    const container = containerRef?.current ?? null;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const handleRelease = () => {
      clearTimeout(timer);
      timer = setTimeout(() => setSelected(readSelection(container)), SELECTION_SETTLES_MS);
    };
    const handlePress = ({ target }: Event) => {
      if (target instanceof Node && popover.current?.contains(target)) return;
      if (!window.getSelection()?.toString().trim()) setSelected(undefined);
    };
    document.addEventListener("mouseup", handleRelease);
    document.addEventListener("touchend", handleRelease);
    document.addEventListener("mousedown", handlePress);
    return () => {
      clearTimeout(timer);
      document.removeEventListener("mouseup", handleRelease);
      document.removeEventListener("touchend", handleRelease);
      document.removeEventListener("mousedown", handlePress);
    };
  }, [containerRef]);

  const isShown = selected !== undefined;
  useEffect(() => {
    if (!isShown) return;
    // A phone's own handles change the selection without a touch on the page. A press on the buttons may end it.
    const handleChange = () => {
      if (window.getSelection()?.toString().trim()) setSelected(readSelection(containerRef?.current ?? null));
    };
    document.addEventListener("selectionchange", handleChange);
    return () => document.removeEventListener("selectionchange", handleChange);
  }, [isShown, containerRef]);

  if (!selected) return null;

  function close() {
    window.getSelection()?.removeAllRanges();
    setSelected(undefined);
  }

  function handleHighlight(event: MouseEvent) {
    event.stopPropagation();
    if (selected) onHighlight?.(selected.text);
    close();
  }

  async function handleCopy(event: MouseEvent) {
    event.stopPropagation();
    const isCopied = selected && (await copyText(selected.text));
    if (isCopied) toast.success(t("Copied to Clipboard"));
    else console.error("Failed to copy selected text:", selected?.text);
    close();
  }

  return createPortal(
    <div ref={popover} className="selection-popover" style={getPlace(selected)}>
      {onHighlight && (
        <Button variant="ghost" size="sm" onClick={handleHighlight}>
          <Highlighter aria-hidden />
          {t("Highlight")}
        </Button>
      )}
      <Button variant="ghost" size="sm" onClick={handleCopy}>
        <Copy aria-hidden />
        {t("Copy")}
      </Button>
    </div>,
    document.body,
  );
}
