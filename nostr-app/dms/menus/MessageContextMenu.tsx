/*
 * Shows reactions and a menu of actions around a pressed point, in a portal on the body. The first
 * render uses an estimated layout; a layout effect then measures both parts and places them with
 * layOutAtPointer, and a ResizeObserver repeats this when their sizes change. Listeners on the
 * document close everything on Escape or when the mouse strays. Asking for more emoji swaps the
 * reactions for the picker within the same bar element and removes the menu.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { LazyExpressionPicker } from "../../compose/emoji/LazyExpressionPicker.tsx";
import { QuickReactionBar } from "../../notes/statsBar/QuickReactionBar.tsx";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { useBorrowedFocus } from "../useBorrowedFocus.ts";
import { MessageActions } from "./MessageActions.tsx";
import {
  isNearMenu,
  layOutAtPointer,
  MESSAGE_MENU_WIDTH,
  MESSAGE_POPUP_GAP,
  type PointerLayout,
  VIEWPORT_MARGIN,
} from "./menuLayout.ts";
import "./MessageMenus.css";

interface MessageContextMenuProps {
  anchorPoint: { x: number; y: number };
  /** Where the message stands. */
  originRect: DOMRect;
  onReply: () => void;
  onCopy: () => void;
  onReact: (emoji: string | EmojiInfo) => void;
  onClose: () => void;
}

/**
 * Stands in until the parts can be measured. A point at 160, 420 in a wide window puts the bar at
 * 12, 372 and the menu at 168, 420.
 */
function getFirstLayout({ x, y }: { x: number; y: number }): PointerLayout {
  const right = window.innerWidth - MESSAGE_MENU_WIDTH - VIEWPORT_MARGIN;
  return {
    bar: { left: VIEWPORT_MARGIN, top: Math.max(VIEWPORT_MARGIN, y - 48) },
    menu: { left: Math.min(Math.max(VIEWPORT_MARGIN, x + MESSAGE_POPUP_GAP), right), top: y },
    barOriginX: 0,
  };
}

/** What a right click offers: reactions above the pointer and a menu beside it. It goes when the mouse does. */
export function MessageContextMenu(props: MessageContextMenuProps) {
  const { anchorPoint, originRect, onReply, onCopy, onReact, onClose } = props;
  const bar = useRef<HTMLDivElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  // Gives the listeners the newest callback without registering them again whenever the parent
  // passes another function.
  const getOnClose = useLatest(onClose);
  const [isExpanded, setIsExpanded] = useState(false);
  const [layout, setLayout] = useState(() => getFirstLayout(anchorPoint));
  useBorrowedFocus(menu);

  useLayoutEffect(() => {
    const measure = () => {
      const { clientWidth, clientHeight } = document.documentElement;
      const barElement = bar.current;
      // Content that overflows the bar counts in scrollWidth but not in offsetWidth, so the larger
      // of the two is what has to fit.
      const barSize = {
        width: Math.max(barElement?.scrollWidth ?? 0, barElement?.offsetWidth ?? 0),
        height: barElement?.offsetHeight ?? 0,
      };
      // While the picker is open the menu isn't mounted, and the fallbacks keep the calculation
      // for the bar going.
      const menuSize = {
        width: menu.current?.offsetWidth ?? MESSAGE_MENU_WIDTH,
        height: menu.current?.offsetHeight ?? 0,
      };
      setLayout(
        layOutAtPointer(anchorPoint, barSize, menuSize, { width: clientWidth, height: clientHeight }),
      );
    };
    // Measured within the layout effect, so the estimated layout is replaced before it is painted.
    measure();
    let frame = 0;
    const observer = new ResizeObserver(() => {
      // Several size changes before the next frame end in a single measurement.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    });
    // The bar element survives the switch to the picker, so its growth is still observed although
    // this effect doesn't run again.
    for (const { current } of [bar, menu]) if (current) observer.observe(current);
    return () => {
      // A frame still waiting would otherwise measure after the menu is gone or for the point
      // before.
      cancelAnimationFrame(frame);
      observer.disconnect();
    };
  }, [anchorPoint]);

  useEffect(() => {
    // One abort removes both listeners.
    const ended = new AbortController();
    const { signal } = ended;
    const handleKey = (event: KeyboardEvent) => event.key === "Escape" && getOnClose()();
    const handleMove = ({ pointerType, clientX: x, clientY: y }: PointerEvent) => {
      // A finger or pen on the move says nothing about leaving the menu.
      if (pointerType !== "mouse") return;
      // Read afresh on each move because the parts change size and place; a part that isn't
      // mounted is left out.
      const parts = [bar, menu].flatMap(({ current }) => (current ? [current.getBoundingClientRect()] : []));
      if (!isNearMenu({ x, y }, originRect, parts)) getOnClose()();
    };
    document.addEventListener("keydown", handleKey, { signal });
    document.addEventListener("pointermove", handleMove, { signal });
    return () => ended.abort();
  }, [originRect, getOnClose]);

  function handleReaction(emoji: string | EmojiInfo) {
    onReact(emoji);
    onClose();
  }
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same
    <div className="message-layer" onClick={onClose}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keeps presses from the layer */}
      <div
        ref={bar}
        className="message-reactions"
        data-expanded={isExpanded || undefined}
        style={{ ...layout.bar, transformOrigin: `${layout.barOriginX}px 100%` }}
        onClick={(event) => event.stopPropagation()}
      >
        {isExpanded ? (
          <LazyExpressionPicker onEmojiClick={handleReaction} />
        ) : (
          <QuickReactionBar onEmojiClick={handleReaction} onMoreButtonClick={() => setIsExpanded(true)} />
        )}
      </div>
      {!isExpanded && (
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: as above
        <div style={layout.menu} onClick={(event) => event.stopPropagation()}>
          <MessageActions ref={menu} onReply={onReply} onCopy={onCopy} onClose={onClose} />
        </div>
      )}
    </div>,
    document.body,
  );
}
