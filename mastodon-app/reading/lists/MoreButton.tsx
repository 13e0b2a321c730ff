import { useEffect, useRef } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";

export interface MoreButtonProps {
  onWanted: () => void;
  /** What scrolls */
  root: HTMLElement | null;
}

/** Asks for the next page long before the reader comes to it. */
export function MoreButton({ onWanted, root }: MoreButtonProps) {
  const ref = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (!ref.current) return;
    const observer = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && onWanted(), {
      root,
      rootMargin: `0px 0px ${Math.round(window.innerHeight * 1.5)}px`,
    });
    observer.observe(ref.current);
    return () => observer.disconnect();
  }, []);
  return (
    <button ref={ref} type="button" class="btn plain block" onClick={onWanted}>
      {t("Show more…")}
    </button>
  );
}
