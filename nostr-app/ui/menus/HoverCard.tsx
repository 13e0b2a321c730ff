import { type HoverCard as Kit, Slot } from "radix-ui";
import { type ComponentProps, type ReactElement, Suspense, useEffect, useRef, useState } from "react";
import { lazyPart } from "../navigation/lazyPart.tsx";
import type { HoverHandlers } from "./HoverCardPanel.tsx";
import "./Panel.css";

const HoverCardPanel = lazyPart(async () => (await import("./HoverCardPanel.tsx")).HoverCardPanel);

/** As long as the kit waits. */
const OPEN_DELAY_MS = 700;

interface HoverCardProps extends ComponentProps<typeof Kit.Content> {
  /** The card opens beside it while a pointer rests there. */
  trigger: ReactElement;
}

/** Pages have hundreds of them, and few are ever opened: the kit takes over with the first opening. */
export function HoverCard({ trigger, ...props }: HoverCardProps) {
  const element = useRef<HTMLElement>(null);
  const kit = useRef<HoverHandlers>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isOpened, setIsOpened] = useState(false);
  useEffect(() => () => clearTimeout(timer.current), []);

  function startOpening() {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setIsOpened(true), OPEN_DELAY_MS);
  }
  function stopOpening() {
    clearTimeout(timer.current);
    if (!kit.current) setIsOpened(false);
  }
  /** Whoever presses the name sees the page that it opens, and doesn't need the card. */
  function handleClick() {
    clearTimeout(timer.current);
    setIsOpened(false);
  }
  return (
    <>
      <Slot.Root
        ref={element}
        onClick={handleClick}
        onPointerEnter={(event) => {
          if (kit.current) kit.current.onPointerEnter?.(event);
          else if (event.pointerType !== "touch") startOpening();
        }}
        onPointerLeave={(event) => {
          stopOpening();
          kit.current?.onPointerLeave?.(event);
        }}
        onFocus={(event) => {
          if (kit.current) kit.current.onFocus?.(event);
          else startOpening();
        }}
        onBlur={(event) => {
          stopOpening();
          kit.current?.onBlur?.(event);
        }}
      >
        {trigger}
      </Slot.Root>
      {isOpened && (
        <Suspense>
          <HoverCardPanel {...props} element={element} kit={kit} />
        </Suspense>
      )}
    </>
  );
}
