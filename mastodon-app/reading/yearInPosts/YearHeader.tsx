/*
 * Draws the bar above the year page, which takes all its state from the page and keeps none.
 * Without a year it offers only the way home. With one, the left link goes up a level, from a
 * month to its year or from the year to the start, and a plain click on it also empties the
 * search. The title gives way to the search field while a search is open.
 */
import { MenuItem } from "@szhsin/react-menu";
import { t } from "../../core/i18n/t.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import type { YearSearch } from "./useYearSearch.ts";
import { YearSearchField } from "./YearSearchField.tsx";

interface YearHeaderProps {
  year: number | undefined;
  /**
   * Counted from 0, so January is falsy: compare it with undefined instead of testing its truth.
   */
  month: number | undefined;
  /** How many posts there are in the month, or in the year; absent until they are known */
  count: number | undefined;
  search: YearSearch;
  isMediaOnly: boolean;
  toggleMedia: () => void;
  /**
   * Only marks the bar as loading; its buttons go on working meanwhile.
   */
  isBusy: boolean;
  scrollToTop: () => void;
}

export function YearHeader(props: YearHeaderProps) {
  const { year, month, search, isMediaOnly, toggleMedia, isBusy, scrollToTop } = props;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has its own way up
    <header
      class={`deck-head${isBusy ? " loading" : ""}`}
      onClick={({ target }) => {
        // Clicks on the links, the buttons and the search form bubble up to here too, and must not
        // move the page. Only those on the title or the bare bar scroll it.
        if (target instanceof Element && target.closest("a, button, form")) return;
        scrollToTop();
      }}
    >
      <div>
        <NavMenu />
        {year ? (
          <Link
            to={month === undefined ? "/yip" : `/yip?year=${year}`}
            class="icon-btn"
            onClick={(event) => opensElsewhere(event) || search.change("")}
          >
            <Icon icon={month === undefined ? "month" : "grid"} size="l" alt="Year in Posts" />
          </Link>
        ) : (
          <Link to="/" class="icon-btn">
            <Icon icon="home" size="l" alt={t("Home")} />
          </Link>
        )}
      </div>
      {year ? <YearTitle {...props} year={year} /> : <span />}
      <div>
        {year && (
          <>
            <button
              type="button"
              class={`icon-btn${search.isSearching ? " active" : ""}`}
              aria-pressed={search.isSearching}
              onClick={() => (search.isSearching ? search.close() : search.open())}
            >
              <Icon icon="search" size="l" alt="Search" />
            </button>
            <MoreMenu>
              <MenuItem type="checkbox" checked={isMediaOnly} onClick={toggleMedia}>
                <span>Media only</span>
              </MenuItem>
            </MoreMenu>
          </>
        )}
      </div>
    </header>
  );
}

/** The year and its posts, or the field in which somebody searches them */
const YearTitle = ({ year, month, count, search }: YearHeaderProps & { year: number }) =>
  search.isSearching ? (
    <YearSearchField
      ref={search.field}
      searchQuery={search.query}
      onSearch={search.change}
      placeholder={`Search posts in ${year}…`}
      onEscape={search.leave}
    />
  ) : (
    <h1>
      {year}{" "}
      {count !== undefined && (
        <small>
          {month === undefined ? "" : `${formatMonth(month)} – `}
          <bdi>{count} posts</bdi>
        </small>
      )}
    </h1>
  );
