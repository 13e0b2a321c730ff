import { type ComponentProps, useEffect, useMemo, useRef, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useEntryState } from "../../ui/lists/useEntryState.ts";
import { TextLimitContext } from "./TextLimitContext.ts";
import "./Collapsible.css";

interface CollapsibleProps extends ComponentProps<"div"> {
  alwaysExpand?: boolean;
  /** Pixels; higher content is cut. */
  threshold?: number;
  /** Pixels that stay of it. */
  collapsedHeight?: number;
  showLessButton?: boolean;
  /** Tells boxes of the same list entry apart, which all remember whether they were opened. */
  stateName?: string;
}

/** Cuts what is too high, and shows the rest on a press. */
export function Collapsible({
  alwaysExpand = false,
  threshold = 1000,
  collapsedHeight = 600,
  showLessButton = false,
  stateName = "expanded",
  className,
  children,
  ...props
}: CollapsibleProps) {
  const t = useMessages();
  const content = useRef<HTMLDivElement>(null);
  const [isLong, setIsLong] = useState(false);
  const [isExpanded, setIsExpanded] = useEntryState(stateName, false);
  const isWhole = alwaysExpand || isExpanded;
  const isCut = isLong && !isWhole;
  const limit = useMemo(() => ({ isWhole, onCut: () => setIsLong(true) }), [isWhole]);

  useEffect(() => {
    const element = content.current;
    if (alwaysExpand || isLong || !element) return;
    const observer = new ResizeObserver(() => {
      // Without a width, as while a picture of the whole page is taken, every letter has a line of its own.
      if (element.offsetWidth > 0 && element.offsetHeight > threshold) setIsLong(true);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [alwaysExpand, isLong, threshold]);

  return (
    <div
      {...props}
      className={joinClasses("collapsible", className)}
      data-cut={isCut || undefined}
      style={{ ...props.style, ...(isCut && { maxHeight: collapsedHeight }) }}
    >
      <div ref={content} className="collapsible-content">
        <TextLimitContext value={limit}>{children}</TextLimitContext>
      </div>
      {isCut && (
        <div className="collapsible-more">
          <Button
            variant="secondary"
            onClick={(event) => {
              event.stopPropagation();
              setIsExpanded(true);
            }}
          >
            {t("Show more")}
          </Button>
        </div>
      )}
      {isLong && !alwaysExpand && isExpanded && showLessButton && (
        <Button
          variant="secondary"
          className="collapsible-less"
          onClick={(event) => {
            event.stopPropagation();
            setIsExpanded(false);
          }}
        >
          {t("Show less")}
        </Button>
      )}
    </div>
  );
}
