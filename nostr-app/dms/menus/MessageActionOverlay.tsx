import { type MouseEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { QuickReactionBar } from "../../notes/statsBar/QuickReactionBar.tsx";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { useBorrowedFocus } from "../useBorrowedFocus.ts";
import { MessageActions } from "./MessageActions.tsx";
import { layOutOverlay, type OverlayLayout } from "./menuLayout.ts";
import "./MessageMenus.css";

const MAX_SUGGESTIONS = 7;

interface MessageActionOverlayProps {
  /** Where the message stands. */
  originRect: DOMRect;
  onReply: () => void;
  onCopy: () => void;
  onReact: (emoji: string | EmojiInfo) => void;
  /** For all emoji there are. */
  onMore: () => void;
  onClose: () => void;
  /** A copy of the message. */
  children: ReactNode;
}

/** What a long press offers: the page steps back, and the message stands out between its reactions and its menu. */
export function MessageActionOverlay(props: MessageActionOverlayProps) {
  const { originRect, onReply, onCopy, onReact, onMore, onClose, children } = props;
  const bar = useRef<HTMLDivElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  const wasPressed = useRef(false);
  const getOnClose = useLatest(onClose);
  const [layout, setLayout] = useState<OverlayLayout>();
  useBorrowedFocus(menu);

  useLayoutEffect(() => {
    const viewport = { width: window.innerWidth, height: window.innerHeight };
    const [barHeight, menuHeight] = [bar, menu].map(({ current }) => current?.offsetHeight ?? 0);
    setLayout(layOutOverlay(originRect, barHeight ?? 0, menuHeight ?? 0, viewport));
  }, [originRect]);

  useEffect(() => {
    const { overflow } = document.body.style;
    document.body.style.overflow = "hidden";
    const handleKey = (event: KeyboardEvent) => event.key === "Escape" && getOnClose()();
    document.addEventListener("keydown", handleKey);
    return () => {
      document.body.style.overflow = overflow;
      document.removeEventListener("keydown", handleKey);
    };
  }, [getOnClose]);

  /** The finger that opened this lifts only now, and its click is meant for nobody. */
  function dropStrayClick(event: MouseEvent) {
    // A press by key has no detail.
    if (wasPressed.current || event.detail === 0) return;
    event.preventDefault();
    event.stopPropagation();
  }
  const place = (top: number | undefined) => ({ top: top ?? originRect.top, ...layout?.side });

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same
    <div
      className="message-layer message-overlay"
      onPointerDownCapture={() => {
        wasPressed.current = true;
      }}
      onClickCapture={dropStrayClick}
      onClick={onClose}
      onContextMenu={(event) => event.preventDefault()}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keeps presses from the layer */}
      <div
        ref={bar}
        className="message-reactions"
        style={place(layout?.barTop)}
        onClick={(event) => event.stopPropagation()}
      >
        <QuickReactionBar
          maxSuggestions={MAX_SUGGESTIONS}
          onMoreButtonClick={onMore}
          onEmojiClick={(emoji) => {
            onReact(emoji);
            onClose();
          }}
        />
      </div>
      <div
        className="message-copy"
        style={{
          ...place(layout?.copyTop),
          width: Math.ceil(originRect.width) + 1,
          height: layout?.copyHeight,
        }}
      >
        <div inert>{children}</div>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: as above */}
      <div style={place(layout?.menuTop)} onClick={(event) => event.stopPropagation()}>
        <MessageActions ref={menu} onReply={onReply} onCopy={onCopy} onClose={onClose} />
      </div>
    </div>,
    document.body,
  );
}
