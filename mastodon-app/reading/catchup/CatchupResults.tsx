/*
 * Shows one catch-up and lets the reader filter, sort and group its posts by pointer or keys. Data
 * runs one way: the posts are put in order of time, `computeCatchupStats` gives their categories
 * and links, and `arrangeCatchup` makes the lines and authors for the chosen view. The controls
 * here report to `change`, which sets the state and stores it under the catch-up's id, so that a
 * later visit can restore it. Scrolling, focus and keys all depend on the `page` element that the
 * caller hands in. `DensityBar` draws the same posts along the time and marks those that fit the
 * view.
 */
import type { RefObject } from "preact";
import { useEffect, useLayoutEffect, useMemo, useState } from "preact/hooks";
import { supportsNativeQuote } from "../../core/api/features.ts";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { fullStop } from "../../core/i18n/fullStop.ts";
import { msg, t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { getNumberFormat } from "../../core/kit/numbers.ts";
import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { useUnbarredPosts } from "../../core/state/useUnbarredPosts.ts";
import { isComposingKey } from "../../core/util/isComposingKey.ts";
import { AuthorsBar } from "./AuthorsBar.tsx";
import { CatchupLinkBlock } from "./CatchupLinkBlock.tsx";
import { CatchupList, moveInCatchup } from "./CatchupList.tsx";
import { formatCatchupDate } from "./CatchupStart.tsx";
import {
  arrangeCatchup,
  binByTime,
  CATCHUP_FILTER_CATEGORIES,
  CATCHUP_SORT_KEYS,
  type Catchup,
  type CatchupCategory,
  type CatchupPost,
  type CatchupSort,
  type CatchupView,
  computeCatchupStats,
  FIRST_VIEW,
} from "./catchupPosts.ts";
import { readView, storeView } from "./catchupRecords.ts";

/** To group, not a group. */
const GROUP_BY = msg("Group", "group.filter");
const RESTORE_DELAY_MS = 100;
const TOAST_MS = 5000;
/**
 * Up to 160 posts get a column each in the density bar. From 161 on they are gathered by time into
 * `BINS` columns, some of which may be empty.
 */
const MAX_DOTS = 160;
const BINS = 320;
const POSTS_IN_HEIGHT = 6;
/**
 * With more posts than this, `AuthorsBar` is told not to animate.
 */
const MAX_ANIMATED = 100;

/**
 * The order of the keys is also the order of the choices on the page. `restoreView` checks stored
 * values against this list and the next.
 */
const CATEGORIES = Object.keys(CATCHUP_FILTER_CATEGORIES) as CatchupCategory[];
const SORTS = Object.keys(CATCHUP_SORT_KEYS) as CatchupSort[];

/** What this tab remembers, as far as it still makes sense. */
function restoreView(id: string): CatchupView {
  // The scroll position is stored under the same id as the view but is no part of it, so it is
  // taken out before the merge.
  const { scrollTop: _, ...stored } = readView(id);
  // Fields missing from the record come from `FIRST_VIEW`, so an empty record gives the first
  // view.
  const view = { ...FIRST_VIEW, ...(stored as Partial<CatchupView>) };
  const isKnown = view.selectedFilterCategory === "all" || CATEGORIES.includes(view.selectedFilterCategory);
  // A category or sort key that isn't in the lists discards the whole stored view, not just that
  // field, as the rest may make no sense without it.
  return isKnown && SORTS.includes(view.sortBy) ? view : FIRST_VIEW;
}

const getTime = ({ createdAt }: CatchupPost) => Date.parse(createdAt);
const formatCount = (count: number) => getNumberFormat(getInterfaceLanguage(), {}).format(count);
/**
 * The order when a sort is chosen for the first time: oldest or least dense first, but for counts
 * the highest first. Choosing the same sort again turns the order round instead.
 */
const getFirstOrder = (sort: CatchupSort) =>
  sort === "createdAt" || sort === "density" ? ("asc" as const) : ("desc" as const);

interface CatchupResultsProps {
  catchup: Catchup;
  instance: string;
  /** What scrolls, and has the focus while nothing in it does */
  page: RefObject<HTMLElement>;
}

/** The posts of one catch-up, to be sorted, filtered and looked through. */
export function CatchupResults({ catchup, instance, page }: CatchupResultsProps) {
  // The counts, links, authors and the density bar all start from what this hook leaves of the
  // posts, so a post that it drops is missing from each of them alike.
  const wanted = useUnbarredPosts(catchup.posts);
  // The newest come first. Turned round, a thread written within one second keeps its order.
  const posts = useMemo(() => [...wanted].reverse().sort((a, b) => getTime(a) - getTime(b)), [wanted]);
  // `categories` is a map with the post objects themselves as keys. What looks posts up in it must
  // use the objects from this `posts` array; a copy of a post would find no category.
  const { counts, categories, links } = useMemo(
    () => computeCatchupStats(posts, supportsNativeQuote()),
    [posts],
  );
  // Passed as a function, so storage is read for the first draw only. The effects with empty
  // dependency lists below also keep to the id and page of that draw, so a different catch-up
  // needs a component mounted anew.
  const [chosen, setView] = useState(() => restoreView(catchup.id));
  const { lines, authors } = useMemo(
    () => arrangeCatchup(posts, categories, chosen),
    [posts, categories, chosen],
  );
  // Somebody who has no posts in the category counts again in the next one.
  const isAuthorHere = authors.some(({ account }) => account.id === chosen.selectedAuthor);
  // `chosen` is what the reader asked for, `view` what can be shown now. If the selected author
  // has no posts in the category, `view` has no author, while `chosen` still knows them.
  const view = isAuthorHere ? chosen : { ...chosen, selectedAuthor: null };
  const { selectedFilterCategory, selectedAuthor, sortBy, sortOrder, groupBy, showTopLinks } = view;

  function change(changes: Partial<CatchupView>) {
    // Builds on `chosen`, not on `view`. Otherwise a change of category would lose an author who
    // is only absent from the present one.
    const next = { ...chosen, ...changes };
    setView(next);
    storeView(catchup.id, next);
  }
  // Tells in a toast what is shown, on the first draw and after each change of a listed value. The
  // cleanup hides the toast before the next one comes, so quick changes don't pile them up.
  // Opening the top links is not in the list and stays silent.
  useEffect(() => {
    if (posts.length === 0) return;
    const toast = showToastNotice({ text: describeView(view), duration: TOAST_MS });
    return () => toast.hideToast();
  }, [selectedFilterCategory, selectedAuthor, sortBy, sortOrder, groupBy]);

  // Layout effects run before ordinary ones, so the stored position is read before the listener
  // below can overwrite it.
  useLayoutEffect(() => {
    const { scrollTop } = readView(catchup.id);
    if (typeof scrollTop !== "number" || scrollTop <= 0) return;
    // An element can't scroll further than its content reaches at that moment, so the jump waits a
    // little for the list to have its height. Leaving the page earlier cancels it.
    const timer = setTimeout(
      () => page.current?.scrollTo({ top: scrollTop, behavior: "instant" }),
      RESTORE_DELAY_MS,
    );
    return () => clearTimeout(timer);
  }, []);

  useEffect(() => {
    // Kept in a constant, so that the cleanup takes the listener off the same element even if the
    // ref has been emptied by then.
    const scroller = page.current;
    const note = () => scroller && storeView(catchup.id, { scrollTop: scroller.scrollTop });
    scroller?.addEventListener("scroll", note, { passive: true });
    return () => scroller?.removeEventListener("scroll", note);
  }, []);

  const toTop = () => page.current?.scrollTo({ top: 0, behavior: "smooth" });
  const selectAuthor = (id: string | null) => change({ selectedAuthor: id });

  function moveAuthor(step: 1 | -1) {
    const position = authors.findIndex(({ account }) => account.id === selectedAuthor);
    // With nobody selected, a step forward takes the first author and a step back does nothing.
    // Past either end `next` is undefined and the selection stays: with a, b and c, a step forward
    // from b gives c, and another one changes nothing.
    const next = position < 0 ? (step === 1 ? authors[0] : undefined) : authors[position + step];
    if (next) selectAuthor(next.account.id);
    // The keys are heard on the page, so it takes the focus back, without jumping to its top.
    page.current?.focus({ preventScroll: true });
  }

  function handleKeyDown(event: KeyboardEvent) {
    const { metaKey, ctrlKey, altKey, shiftKey, target } = event;
    // Single letters are lowered, so `j` works with Caps Lock on. Names such as "Escape" stay as
    // they are.
    const key = event.key.length === 1 ? event.key.toLowerCase() : event.key;
    // While a sheet is open or a character is being composed, the keys belong there.
    if (isSheetOpen() || isComposingKey(event)) return;
    const isHeld = metaKey || ctrlKey || altKey || shiftKey;
    // An arrow pressed on a choice hands the focus to the page. No action below is named after an
    // arrow, so the handler then returns without `preventDefault`, and the browser may scroll.
    if (target instanceof HTMLInputElement && key.startsWith("Arrow"))
      page.current?.focus({ preventScroll: true });
    const actions: Record<string, () => void> = {
      j: () => page.current && moveInCatchup(page.current, 1),
      k: () => page.current && moveInCatchup(page.current, -1),
      l: () => moveAuthor(1),
      h: () => moveAuthor(-1),
      Escape: () => {
        selectAuthor(null);
        page.current?.focus({ preventScroll: true });
      },
      ".": toTop,
    };
    // Modifiers rule out each key but the full stop, which some keyboard layouts type only with
    // Shift. `hasOwn` keeps keys from matching names that the object inherits.
    if (!Object.hasOwn(actions, key) || (isHeld && key !== ".")) return;
    // With no author to clear, Escape keeps its default effect.
    if (key === "Escape" && !selectedAuthor) return;
    event.preventDefault();
    actions[key]?.();
  }
  // The page has the focus from the start, so it is the page that hears the keys.
  useEffect(() => {
    // This effect has no dependency list on purpose: the handler closes over `authors` and
    // `selectedAuthor`, so it is replaced after each draw. One kept from the first draw would move
    // from an outdated author.
    const element = page.current;
    element?.addEventListener("keydown", handleKeyDown);
    return () => element?.removeEventListener("keydown", handleKeyDown);
  });

  const isFirstView =
    selectedFilterCategory === "all" && !selectedAuthor && sortBy === "createdAt" && sortOrder === "asc";
  // `posts` run from oldest to newest, so these two are the ends of the range. Both are undefined
  // for an empty catch-up, which then shows no dates.
  const [first, last] = [posts[0], posts.at(-1)];
  return (
    <>
      <p class="catchup-facts">
        {first && last && (
          <b>
            {formatCatchupDate(getTime(first))} – {formatCatchupDate(getTime(last))}
          </b>
        )}
        <span>
          {!isFirstView && (
            <button
              type="button"
              class="btn plain small"
              onClick={() => change({ ...FIRST_VIEW, showTopLinks })}
            >
              {t("Reset filters")}
            </button>
          )}
          {links.length > 0 && (
            <button
              type="button"
              class="btn plain small"
              aria-expanded={showTopLinks}
              onClick={() => change({ showTopLinks: !showTopLinks })}
            >
              {t("Top links")} <Icon icon="chevron-down" class={showTopLinks ? "turned" : undefined} />
            </button>
          )}
        </span>
      </p>
      {showTopLinks && (
        <div class="catchup-top-links">
          {links.map((link) => (
            <CatchupLinkBlock
              key={link.url}
              {...link}
              onAuthor={(id) => change({ selectedAuthor: id, selectedFilterCategory: "all" })}
            />
          ))}
        </div>
      )}
      {posts.length >= 5 && <DensityBar posts={posts} categories={categories} view={view} />}
      {posts.length >= 2 && (
        <div class="catchup-filters">
          <Choices
            name="category"
            value={selectedFilterCategory}
            options={(["all", ...CATEGORIES] as const)
              .filter((category) => category === "all" || counts[category])
              .map((category) => {
                const count = category === "all" ? posts.length : (counts[category] ?? 0);
                // The share is of all posts, not of those in view: 3 of 12 gives 25.00%. The
                // filters are drawn only from two posts on, so this never divides by zero.
                const share = getNumberFormat(getInterfaceLanguage(), {
                  style: "percent",
                  minimumFractionDigits: 2,
                }).format(count / posts.length);
                const label = category === "all" ? t("All") : t(CATCHUP_FILTER_CATEGORIES[category]);
                return { value: category, label, count, title: category === "all" ? undefined : share };
              })}
            onChange={(category) =>
              change({
                selectedFilterCategory: category,
                ...(category === "boosts" && {
                  sortBy: "reblogsCount",
                  sortOrder: "desc",
                  groupBy: null,
                }),
              })
            }
          />
          <AuthorsBar
            authors={authors}
            selected={selectedAuthor}
            onSelect={selectAuthor}
            isAnimated={posts.length <= MAX_ANIMATED}
          />
          <Choices
            name="sort"
            legend={t("Sort")}
            value={sortBy}
            options={SORTS.map((sort) => ({
              value: sort,
              label: `${t(CATCHUP_SORT_KEYS[sort])}${sort === sortBy ? (sortOrder === "asc" ? " ↑" : " ↓") : ""}`,
            }))}
            onChange={(sort) =>
              change({
                sortBy: sort,
                sortOrder: sort === sortBy ? (sortOrder === "asc" ? "desc" : "asc") : getFirstOrder(sort),
              })
            }
          />
          <Choices
            name="group"
            legend={t(GROUP_BY)}
            value={groupBy ?? "none"}
            options={[
              { value: "none", label: t("None") },
              { value: "account", label: t("Authors"), disabled: Boolean(selectedAuthor) },
            ]}
            onChange={(group) => change({ groupBy: group === "account" ? "account" : null })}
          />
          {selectedAuthor && authors.length > 1 && (
            <button type="button" class="btn plain small" onClick={() => selectAuthor(null)}>
              {t("Show all authors")}
            </button>
          )}
        </div>
      )}
      {lines.length === 0 && <p class="state">{t("No posts found.")}</p>}
      <CatchupList lines={lines} instance={instance} root={page} />
      {lines.length > 5 && (
        <footer class="ui-state">
          {selectedFilterCategory === "boosts" ? t("You don't have to read everything.") : t("That's all.")}{" "}
          <button type="button" class="text-link" onClick={toTop}>
            {t("Back to top")}
          </button>
          {fullStop()}
        </footer>
      )}
    </>
  );
}

/**
 * One message holds the whole sentence, so translators can order its parts freely. "all",
 * "createdAt", "asc" and no group give "Showing all posts, oldest first". A null `groupBy` becomes
 * "none", which falls to the empty `other` branch.
 */
const describeView = ({ selectedFilterCategory, sortBy, sortOrder, groupBy }: CatchupView) =>
  t(
    "Showing {selectedFilterCategory, select, all {all posts} original {original posts} replies {replies} boosts {boosts} quotes {quotes} followedTags {followed tags} groups {groups} filtered {filtered posts} other {}}, {sortBy, select, createdAt {{sortOrder, select, asc {oldest} desc {latest} other {}}} reblogsCount {{sortOrder, select, asc {fewest boosts} desc {most boosts} other {}}} favouritesCount {{sortOrder, select, asc {fewest likes} desc {most likes} other {}}} repliesCount {{sortOrder, select, asc {fewest replies} desc {most replies} other {}}} density {{sortOrder, select, asc {least dense} desc {most dense} other {}}} other {}} first{groupBy, select, account {, grouped by authors} other {}}",
    { selectedFilterCategory, sortBy, sortOrder, groupBy: groupBy ?? "none" },
  );

interface Option<Value extends string> {
  value: Value;
  label: string;
  /**
   * Left out, no number is drawn; a 0 would be drawn.
   */
  count?: number;
  title?: string;
  disabled?: boolean;
}

interface ChoicesProps<Value extends string> {
  name: string;
  legend?: string;
  value: Value;
  options: readonly Option<Value>[];
  /** Also for the one that is chosen already */
  onChange: (value: Value) => void;
}

/**
 * Each radio button has a name of its own, so the browser doesn't treat them as one group. That
 * only one is checked comes from comparing with `value`, which the caller must update in
 * `onChange`. A click on the chosen one is reported too, and the sort choices use that to turn
 * their order round.
 */
function Choices<Value extends string>({ name, legend, value, options, onChange }: ChoicesProps<Value>) {
  return (
    <fieldset class={`filter-${name}`}>
      {legend && <legend>{legend}</legend>}
      {options.map((option) => (
        <label key={option.value} class="filter-choice" title={option.title}>
          <input
            type="radio"
            // The arrows scroll the page, so the tab key must reach each choice.
            name={`catchup-${name}-${option.value}`}
            checked={option.value === value}
            disabled={option.disabled}
            onClick={() => onChange(option.value)}
            // The space bar clicks only what isn't chosen yet.
            onKeyDown={({ key }) => key === " " && option.value === value && onChange(value)}
          />
          {option.label}
          {option.count !== undefined && <span class="count">{formatCount(option.count)}</span>}
        </label>
      ))}
    </fieldset>
  );
}

interface DensityBarProps {
  posts: readonly CatchupPost[];
  categories: ReadonlyMap<CatchupPost, CatchupCategory>;
  view: CatchupView;
}

/** How the posts spread over the time. */
function DensityBar({ posts, categories, view }: DensityBarProps) {
  const { selectedFilterCategory, selectedAuthor } = view;
  // Both branches give arrays of posts, one for each column, so the drawing below needn't know
  // which was taken. Single posts stand side by side whatever the time between them, while bins
  // may leave gaps.
  const columns = useMemo(
    () => (posts.length > MAX_DOTS ? binByTime(posts, getTime, BINS) : posts.map((post) => [post])),
    [posts],
  );
  // The same two conditions as in the view, both of which must hold. A category of "all" or no
  // author lets every post pass that part.
  const isChosen = (post: CatchupPost) =>
    (selectedFilterCategory === "all" || categories.get(post) === selectedFilterCategory) &&
    (!selectedAuthor || post.account.id === selectedAuthor);
  // One post has always the same height; where many came at once, the fullest column fills the bar.
  const most = columns.reduce((highest, { length }) => Math.max(highest, length), POSTS_IN_HEIGHT);
  // With columns of 1, 2 and 3 posts `--most` is 6, with one of 9 posts it is 9. Hidden from
  // screen readers, as the bar has no text to read out.
  return (
    <div class="density-bar" aria-hidden="true" style={{ "--most": most }}>
      {columns.map((column, index) => {
        // Taken out of the same column, so `--chosen` is never more than `--posts`.
        const chosen = column.filter(isChosen).length;
        return <span key={index} style={{ "--posts": column.length, "--chosen": chosen }} />;
      })}
    </div>
  );
}
