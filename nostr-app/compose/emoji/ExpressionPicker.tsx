/*
 * Puts the emoji picker and the GIF picker into one box, with a bar to switch between them where
 * GIFs are offered, and can open that box from a button. On small screens the button opens a
 * drawer, elsewhere a popover, both with the same content. A choice passes through a wrapper that
 * closes the picker first and then runs the caller's handler. A ref carries the fact that
 * something was chosen over to the moment when the focus would go back.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { type GifItem, klipyService } from "../../services/gifs/klipyService.ts";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { GifPicker } from "../gifs/GifPicker.tsx";
import { EmojiPicker } from "./EmojiPicker.tsx";
import "./ExpressionPicker.css";

export interface ExpressionPickerProps {
  onEmojiClick: (emoji: string | EmojiInfo) => void;
  onGifClick?: ((gif: GifItem) => void) | undefined;
  enableGif?: boolean;
}

type Mode = "emoji" | "gif";

/** All emoji there are, and GIFs where they are wanted. */
export function ExpressionPicker({ onEmojiClick, onGifClick, enableGif = false }: ExpressionPickerProps) {
  const [mode, setMode] = useState<Mode>("emoji");
  // All three are needed: the caller's wish, an enabled service and a handler to take the GIF. If
  // one of them goes while GIFs show, the emoji picker takes their place, whatever the mode says.
  const offersGifs = enableGif && klipyService.isEnabled() && onGifClick !== undefined;
  const box = useRef<HTMLDivElement>(null);
  // Runs once, after mounting. While the tabs show, the first button is the one that opens the
  // search.
  useEffect(() => {
    // What had the focus may have made room for the picker.
    if (document.activeElement === document.body) box.current?.querySelector("button")?.focus();
  }, []);
  return (
    <div ref={box} className="expression-picker">
      {offersGifs && mode === "gif" ? (
        <GifPicker onGifClick={onGifClick} />
      ) : (
        <EmojiPicker onEmojiClick={onEmojiClick} />
      )}
      {offersGifs && <ExpressionPickerModeBar mode={mode} onChange={setMode} />}
    </div>
  );
}

function ExpressionPickerModeBar({ mode, onChange }: { mode: Mode; onChange: (mode: Mode) => void }) {
  const t = useMessages();
  return (
    <div className="expression-modes">
      <button type="button" aria-pressed={mode === "emoji"} onClick={() => onChange("emoji")}>
        {t("Emoji")}
      </button>
      <button type="button" aria-pressed={mode === "gif"} onClick={() => onChange("gif")}>
        {t("GIF")}
      </button>
    </div>
  );
}

interface ExpressionPickerPopoverProps extends ExpressionPickerProps {
  /** The button that opens it. */
  children: ReactNode;
  onOpenChange?: (isOpen: boolean) => void;
}

/** The picker behind a button. It closes with each choice, and leaves the focus to who takes that. */
export function ExpressionPickerPopover(props: ExpressionPickerPopoverProps) {
  const { children, onEmojiClick, onGifClick, enableGif = false, onOpenChange } = props;
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  // Held above both drawer and popover, so an open picker stays open when the screen changes from
  // one size to the other.
  const [isOpen, setIsOpen] = useState(false);
  // A ref, as it is only read when the focus is handed back and must not cause a render.
  const isChosen = useRef(false);

  function changeOpen(isNowOpen: boolean) {
    setIsOpen(isNowOpen);
    onOpenChange?.(isNowOpen);
  }
  // The order counts. The mark has to be set before closing, because handleCloseFocus reads it,
  // and the handler runs last so that it can move the focus or open something else after the
  // picker was told to close.
  function closeAndRun<Value>(run: (value: Value) => void) {
    return (value: Value) => {
      isChosen.current = true;
      changeOpen(false);
      run(value);
    };
  }
  // After a choice the focus isn't sent back by default. Closed in another way, the picker leaves
  // the default as it is. The mark is cleared each time, or the next closing without a choice
  // would count as one.
  function handleCloseFocus(event: Event) {
    if (isChosen.current) event.preventDefault();
    isChosen.current = false;
  }
  const title = t("Expression picker");
  // React events bubble along the component tree, even out of a portal. Without the stop a click
  // in here would also reach click handlers around the button, such as those of a note that opens
  // when it is pressed.
  const picker = (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps presses from what lies behind
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className="expression-frame" onClick={(event) => event.stopPropagation()}>
      <ExpressionPicker
        onEmojiClick={closeAndRun(onEmojiClick)}
        onGifClick={onGifClick && closeAndRun(onGifClick)}
        enableGif={enableGif}
      />
    </div>
  );
  if (isSmallScreen) {
    return (
      <Drawer open={isOpen} onOpenChange={changeOpen}>
        <DrawerTrigger asChild>{children}</DrawerTrigger>
        <DrawerContent title={title} onCloseAutoFocus={handleCloseFocus}>
          {picker}
        </DrawerContent>
      </Drawer>
    );
  }
  return (
    <Popover open={isOpen} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      <PopoverContent
        side="top"
        className="expression-panel"
        aria-label={title}
        // Otherwise no key leads into it.
        onOpenAutoFocus={() => {}}
        onCloseAutoFocus={handleCloseFocus}
      >
        {picker}
      </PopoverContent>
    </Popover>
  );
}
