import { type ReactNode, useLayoutEffect, useRef } from "react";
import { joinClasses } from "../../ui/joinClasses.ts";
import { keepFitted, requestFit } from "./fitBubbles.ts";
import "./ShrinkWrapBubble.css";

interface ShrinkWrapBubbleProps {
  bubbleClass?: string;
  innerClassName?: string;
  /** The box is measured again whenever this changes. */
  measureDep: unknown;
  /** Nothing in it comes later. */
  isPlainText?: boolean;
  children: ReactNode;
}

/** A box that is as wide as the longest line of its text. */
export function ShrinkWrapBubble({
  bubbleClass,
  innerClassName,
  measureDep,
  isPlainText = false,
  children,
}: ShrinkWrapBubbleProps) {
  const bubble = useRef<HTMLDivElement>(null);
  useLayoutEffect(
    () => (bubble.current ? keepFitted(bubble.current, isPlainText) : undefined),
    [isPlainText],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other lines
  useLayoutEffect(() => {
    if (bubble.current) requestFit(bubble.current);
  }, [measureDep]);
  return (
    <div ref={bubble} className={joinClasses("shrink-wrap", bubbleClass)}>
      <div dir="auto" className={innerClassName}>
        {children}
      </div>
    </div>
  );
}
