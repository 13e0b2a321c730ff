import { useEffect, useRef } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";

export interface MoreButtonProps {
  onWanted: () => void;
  /** What scrolls */
  root: HTMLElement | null;
  /** Waits for a press. */
  isPaused?: boolean;
}

/** Asks for the next page long before the reader comes to it. */
export function MoreButton({ onWanted, root, isPaused = false }: MoreButtonProps) {
  const ref = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (!ref.current || isPaused) return;
    const observer = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && onWanted(), {
      root,
      rootMargin: `0px 0px ${Math.round(window.innerHeight * 1.5)}px`,
    });
    observer.observe(ref.current);
    return () => observer.disconnect();
  }, [isPaused]);
  return (
    <button ref={ref} type="button" class="btn plain block" onClick={onWanted}>
      {t("Show more…")}
    </button>
  );
}
