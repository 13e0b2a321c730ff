import type { ComponentChildren } from "preact";
import { createPortal } from "preact/compat";
import {
  useContext,
  useEffect,
  useErrorBoundary,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "preact/hooks";
import { isComposingKey } from "../../util/isComposingKey.ts";
import { avoidKeyboard } from "./avoidKeyboard.ts";
import { FailedSheet } from "./FailedSheet.tsx";
import { focusDeck } from "./focusDeck.ts";
import { holdInert } from "./holdInert.ts";
import { holdThemeColor } from "./holdThemeColor.ts";
import { coverLowerSheets } from "./sheetStack.ts";
import { TypedText, TypedTextContext } from "./typedText.ts";
import { RestingContext, useCloseRequests } from "./useCloseWatcher.ts";
import "./ModalSheet.css";

export interface ModalSheetProps {
  children?: ComponentChildren;
  /** Without it only the content itself can close the sheet. */
  onClose?: (event?: Event) => void;
  onClick?: (event: MouseEvent) => void;
  class?: string;
  /** Stays in the page and gives the page back. */
  minimized?: boolean;
}

const FOCUS_DELAY_MS = 100;

const getModalContainer = () => document.getElementById("modal-container") ?? document.body;

const findFocusTarget = (sheet: HTMLElement) => sheet.querySelector<HTMLElement>('[tabindex="-1"]');

const getBackdropColor = () =>
  getComputedStyle(document.documentElement).getPropertyValue("--backdrop-theme-color");

function focusLastColumn(): void {
  const column = [...document.querySelectorAll<HTMLElement>(".deck-container")].at(-1);
  if (column?.tabIndex === -1) column.focus();
}

/** Where the sheet was opened, or else what is being read, hears the keys again. */
function returnFocus(before: Element | null): void {
  if (document.activeElement !== document.body) return;
  if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  // What had the focus may be gone, or lie under another sheet.
  if (document.activeElement === document.body) focusDeck();
}

/** Moves once, to say that the sheet has heard and keeps what was typed. */
function nudge(sheet: HTMLElement): void {
  if (matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  sheet.firstElementChild?.firstElementChild?.animate({ translate: ["0", "0 6px", "0"] }, 180);
}

/** Whether an Escape was pressed in the sheet for the sheet: not for a menu in it, nor for an input method. */
function isEscape(event: KeyboardEvent): boolean {
  const { key, metaKey, ctrlKey, altKey, shiftKey } = event;
  const hasModifier = metaKey || ctrlKey || altKey || shiftKey;
  return key === "Escape" && !hasModifier && !event.defaultPrevented && !isComposingKey(event);
}

/**
 * Covers the page with its content. Escape, the back gesture and a press beside the content close it, unless something typed
 * would be lost; then only its own buttons do.
 */
export function ModalSheet({ children, ...props }: ModalSheetProps) {
  return children ? createPortal(<OpenSheet {...props}>{children}</OpenSheet>, getModalContainer()) : null;
}

/** A sheet that can't be drawn costs nobody the page behind it. */
function GuardedContent({ onClose, children }: { onClose?: () => void; children: ComponentChildren }) {
  const [error, retry] = useErrorBoundary((thrown) => console.error("[sheet]", thrown));
  return error ? <FailedSheet onRetry={retry} onClose={onClose} /> : <>{children}</>;
}

function OpenSheet({
  children,
  onClose,
  onClick,
  class: className = "",
  minimized = false,
}: ModalSheetProps) {
  const ref = useRef<HTMLDivElement>(null);
  const outerText = useContext(TypedTextContext);
  const [typedText] = useState(() => new TypedText(outerText));
  const pressedOn = useRef<EventTarget | null>(null);
  const isEscapePressed = useRef(false);
  const hasHeardKey = useRef(false);
  const focusedBefore = useRef<Element | null>(null);
  // Read before anything in the sheet can take it, and again when whoever has minimised it comes back from further down.
  useMemo(() => {
    focusedBefore.current = document.activeElement;
  }, [minimized]);

  function close(event?: Event) {
    if (!typedText.isPresent()) onClose?.(event);
    else if (ref.current) nudge(ref.current);
  }

  useCloseRequests(onClose && (() => close()), minimized);

  useEffect(() => {
    const timer = setTimeout(() => {
      const sheet = ref.current;
      // Whoever is faster keeps the focus: a field in the sheet, or a menu opened from it.
      const isFree = [focusedBefore.current, document.body, sheet].includes(document.activeElement);
      // Without the focus it would hear no keys.
      if (sheet && isFree) (findFocusTarget(sheet) ?? sheet).focus();
    }, FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);

  useLayoutEffect(() => {
    if (minimized) {
      focusLastColumn();
      return;
    }
    const releases = [
      holdInert(),
      holdThemeColor(getBackdropColor),
      coverLowerSheets(ref.current),
      avoidKeyboard(ref.current),
    ];
    return () => {
      for (const release of releases) release();
    };
  }, [minimized]);

  // Once the sheet has gone, and those that were opened from it.
  useLayoutEffect(() => () => queueMicrotask(() => returnFocus(focusedBefore.current)), []);

  function handleClick(event: MouseEvent) {
    onClick?.(event);
    const began = pressedOn.current;
    pressedOn.current = null;
    // A selection in a field can end over the backdrop.
    const isBeside = event.target === event.currentTarget && (!began || began === event.currentTarget);
    if (isBeside) close(event);
  }

  function handleFocus(event: FocusEvent) {
    const sheet = ref.current;
    if (!sheet || event.target !== sheet) return;
    const target = findFocusTarget(sheet);
    if (target && getComputedStyle(target).pointerEvents !== "none") target.focus();
  }

  /** The key that opened the sheet may still be held: it neither writes in it nor presses its buttons. */
  function ignoreHeldKey(event: KeyboardEvent) {
    hasHeardKey.current ||= !event.repeat;
    if (hasHeardKey.current) return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Where the platform has no requests to close, the key itself asks, when it is released. */
  function handleKeyUp(event: KeyboardEvent) {
    const wasPressed = isEscapePressed.current;
    if (event.key === "Escape") isEscapePressed.current = false;
    if (wasPressed && isEscape(event) && !("CloseWatcher" in window)) setTimeout(close);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop; the keyboard closes with Escape
    <div
      ref={ref}
      class={`modal-sheet ${className}`}
      tabIndex={minimized ? 0 : -1}
      inert={minimized}
      onPointerDown={(event) => {
        pressedOn.current = event.target;
      }}
      onClick={handleClick}
      onFocus={handleFocus}
      onInput={typedText.noteInput}
      onKeyDownCapture={ignoreHeldKey}
      onKeyDown={(event) => {
        isEscapePressed.current = isEscape(event);
      }}
      onKeyUp={handleKeyUp}
    >
      <div class="modal-sheet-content">
        <RestingContext.Provider value={minimized}>
          <TypedTextContext.Provider value={typedText}>
            <GuardedContent onClose={onClose && (() => onClose())}>{children}</GuardedContent>
          </TypedTextContext.Provider>
        </RestingContext.Provider>
      </div>
    </div>
  );
}
