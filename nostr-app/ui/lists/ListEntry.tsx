import { type ReactNode, useEffect, useRef, useState } from "react";
import { watchNearness } from "./nearness.ts";
import { EntryMemoryContext } from "./useEntryState.ts";
import "./ListEntry.css";

/** Pictures of an entry that has come back are in their places by then. */
const SETTLED_AFTER_MS = 1000;

/** Whether somebody would miss the content: it plays, or the user types or reads with the keyboard in it. */
function isInUse(entry: Element): boolean {
  if (entry.hasAttribute("data-kept")) return true;
  if (entry.contains(document.activeElement) || entry.querySelector("[data-playing]")) return true;
  const players = entry.querySelectorAll<HTMLMediaElement>("audio, video");
  return [...players].some((player) => !player.paused || player === document.pictureInPictureElement);
}

interface ListEntryProps {
  /** The reader's place is found by it again, also in a page made anew. */
  name?: string | undefined;
  /** It stays drawn, because it grows while it is far out of view. */
  isKept?: boolean;
  children: ReactNode;
  className?: string;
}

/**
 * One entry of a long list. Far out of view only its height stays, so that a list of thousands needs no more memory than
 * a short one. What was opened in it is kept with `useEntryState`, and marks it "data-changed". Players of other pages
 * mark themselves "data-playing".
 */
export function ListEntry({ name, isKept, children, className }: ListEntryProps) {
  const box = useRef<HTMLDivElement>(null);
  const [memory] = useState(() => ({
    values: new Map(),
    onChange: () => box.current?.setAttribute("data-changed", ""),
  }));
  const [keptHeight, setKeptHeight] = useState<number>();
  const [isFar, setIsFar] = useState(false);

  useEffect(() => {
    const element = box.current;
    if (!element) return;
    let farHeight: number | undefined;

    function leaveWhenUnused() {
      if (farHeight === undefined || !element || isInUse(element)) return;
      setKeptHeight(farHeight);
      setIsFar(true);
    }
    const stopWatching = watchNearness(element, ({ isIntersecting, boundingClientRect: { height } }) => {
      // A hidden page has no sizes.
      if (!isIntersecting && height === 0) return;
      // It has been drawn once: out of view the remembered size stands in for it from here on.
      element.setAttribute("data-measured", "");
      farHeight = isIntersecting ? undefined : height;
      if (isIntersecting) setIsFar(false);
      else leaveWhenUnused();
    });
    // Only after these events it shows where the focus went.
    const lookAgain = () => farHeight !== undefined && setTimeout(leaveWhenUnused);
    element.addEventListener("focusout", lookAgain);
    element.addEventListener("pause", lookAgain, { capture: true });
    return () => {
      stopWatching();
      element.removeEventListener("focusout", lookAgain);
      element.removeEventListener("pause", lookAgain, { capture: true });
    };
  }, []);

  useEffect(() => {
    if (isFar || keptHeight === undefined) return;
    const timer = setTimeout(() => setKeptHeight(undefined), SETTLED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isFar, keptHeight]);

  return (
    <div
      ref={box}
      data-entry={name}
      data-kept={isKept || undefined}
      className={className ? `list-entry ${className}` : "list-entry"}
      style={{ minHeight: keptHeight }}
    >
      {!isFar && <EntryMemoryContext value={memory}>{children}</EntryMemoryContext>}
    </div>
  );
}
