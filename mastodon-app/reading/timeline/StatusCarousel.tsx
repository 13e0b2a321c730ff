import { type ComponentChildren, toChildArray } from "preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { isRTL } from "../../core/kit/isRTL.ts";

const STEP_PX = 320;

/** Posts side by side, in one row that is scrolled or stepped through. */
export function StatusCarousel({
  title,
  class: className,
  children,
}: {
  title: string;
  class?: string;
  children: ComponentChildren;
}) {
  const row = useRef<HTMLUListElement>(null);
  const [hasAll, setHasAll] = useState(false);
  const [ends, setEnds] = useState({ start: true, end: false });
  const items = toChildArray(children);

  // The first post is enough for the first drawing.
  useEffect(() => {
    const timer = setTimeout(() => setHasAll(true), 1);
    return () => clearTimeout(timer);
  }, []);

  function look() {
    const { scrollLeft = 0, clientWidth = 0, scrollWidth = 0 } = row.current ?? {};
    const position = Math.abs(scrollLeft);
    setEnds({ start: position <= 1, end: position + clientWidth >= scrollWidth - 1 });
  }

  // A few short posts may all fit.
  useEffect(look, [hasAll, items.length]);

  function step(direction: 1 | -1) {
    const width = Math.min(STEP_PX, row.current?.offsetWidth ?? STEP_PX);
    row.current?.scrollBy({ left: width * direction * (isRTL() ? -1 : 1), behavior: "smooth" });
  }

  return (
    <div class={`status-carousel ${className ?? ""}`}>
      <header>
        <h3>{title}</h3>
        <span>
          <button
            type="button"
            class="icon-btn"
            title={t("Previous")}
            disabled={ends.start}
            onClick={() => step(-1)}
          >
            <Icon icon="chevron-left" alt={t("Previous")} />
          </button>
          <button
            type="button"
            class="icon-btn"
            title={t("Next")}
            disabled={ends.end}
            onClick={() => step(1)}
          >
            <Icon icon="chevron-right" alt={t("Next")} />
          </button>
        </span>
      </header>
      <ul ref={row} onScroll={look}>
        {hasAll ? items : items[0]}
      </ul>
    </div>
  );
}
