import { useAutoAnimate } from "@formkit/auto-animate/preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { t } from "../../core/i18n/t.ts";
import { isRTL } from "../../core/kit/isRTL.ts";
import { getNumberFormat } from "../../core/kit/numbers.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import type { Author } from "./catchupPosts.ts";

const MAX_UNCOUNTED = 5;
/** How far each face stands from the one before, and what of that is empty, as in the styles */
const STEP_PX = 68;
const GAP_PX = 8;
/** Faces drawn around those in view. Only lists with no more than that are animated. */
const DRAWN = 100;
const MOVE = 25;

interface AuthorsBarProps {
  /** Those with the most posts first */
  authors: readonly Author[];
  selected: string | null;
  onSelect: (id: string | null) => void;
  isAnimated: boolean;
}

/** Stands for faces that are far from the view. */
const Space = ({ count }: { count: number }) =>
  count > 0 ? <span style={{ flex: `0 0 ${count * STEP_PX - GAP_PX}px` }} /> : null;

/** Everybody who wrote, to choose one from */
export function AuthorsBar({ authors, selected, onSelect, isAnimated }: AuthorsBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const [animate] = useAutoAnimate<HTMLDivElement>({ duration: 200 });
  const [wanted, setWanted] = useState(0);
  const first = Math.max(0, Math.min(wanted, authors.length - DRAWN));
  const drawn = authors.slice(first, first + DRAWN);

  function follow({ scrollLeft, clientWidth }: HTMLElement) {
    const middle = (Math.abs(scrollLeft) + clientWidth / 2) / STEP_PX;
    setWanted(Math.max(0, Math.round((middle - DRAWN / 2) / MOVE) * MOVE));
  }

  useEffect(() => {
    const list = bar.current?.querySelector(".catchup-author-list");
    const position = authors.findIndex(({ account }) => account.id === selected);
    if (!list || position < 0) return;
    if (list.getBoundingClientRect().top < 0) list.scrollIntoView({ behavior: "smooth", block: "nearest" });
    // By its place, since the face itself may not be drawn yet.
    const reach = (list.clientWidth - STEP_PX) / 2;
    const middle = position * STEP_PX - reach;
    if (Math.abs(middle - Math.abs(list.scrollLeft)) <= reach) return;
    list.scrollTo({ left: isRTL() ? -middle : middle, behavior: "smooth" });
  }, [selected]);

  return (
    <div ref={bar} class="catchup-authors">
      <div
        ref={isAnimated ? animate : undefined}
        class="catchup-author-list"
        onScroll={({ currentTarget }) => follow(currentTarget)}
      >
        <Space count={first} />
        {drawn.map(({ account, count }) => (
          <label key={account.id} class="filter-author">
            <input
              type="radio"
              name="catchup-author"
              checked={account.id === selected}
              onClick={() => onSelect(account.id === selected ? null : account.id)}
              // They would choose the next one. The page moves with them, and from author to author with letters.
              onKeyDown={(event) => event.key.startsWith("Arrow") && event.preventDefault()}
            />
            <Avatar url={account.avatarStatic || account.avatar} size="xxl" squircle={account.bot} />
            <span class="count">{getNumberFormat(getInterfaceLanguage(), {}).format(count)}</span>
            <span class="username">{account.username}</span>
          </label>
        ))}
        <Space count={authors.length - first - drawn.length} />
      </div>
      {authors.length > MAX_UNCOUNTED && (
        <small class="insignificant">
          {t("{0, plural, one {# author} other {# authors}}", [authors.length])}
        </small>
      )}
    </div>
  );
}
