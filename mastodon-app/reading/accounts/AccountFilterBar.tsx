/*
 * Draws the row of controls that narrow down an account's posts: a reset button or plain icon,
 * checkboxes, toggle buttons for media and tags, and a month field beside a search button. It
 * keeps no filters of its own. A change goes to onChange as a whole new set, and the bar shows it
 * once the parent draws it again with that set. After such a redraw an effect scrolls the active
 * controls into view.
 */
import type { mastodon } from "masto";
import { useEffect, useRef } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { states } from "../../core/state/states.ts";
import { type AccountFilters, EARLIEST_MONTH, toggleFilter } from "./accountFilters.ts";
import { MonthPicker } from "./MonthPicker.tsx";

export interface AccountFilterBarProps {
  filters: AccountFilters;
  onChange: (filters: AccountFilters) => void;
  /** What an account's posts look like before anybody has chosen anything */
  defaults: AccountFilters;
  tags: readonly mastodon.v1.FeaturedTag[];
  /**
   * While this is undefined the month field and the search button are disabled; the other controls
   * work without it.
   */
  account: mastodon.v1.Account | undefined;
  isSelf: boolean;
  /**
   * Governs the month field and the search button together; if false, neither is drawn.
   */
  hasMonths: boolean;
}

/**
 * Finds out whether the browser has a month field: an input given a type that the browser doesn't
 * know reads back as "text". The answer is kept in the closure, so the probe element is created
 * once, at the first call and not on import.
 */
const hasMonthField = (() => {
  let isKnown: boolean | undefined;
  return () => {
    if (isKnown === undefined) {
      const input = document.createElement("input");
      input.type = "month";
      isKnown = input.type === "month";
    }
    return isKnown;
  };
})();

/** "2026-03" in words: "March 2026" */
export function nameMonth(month: string): string {
  // "2026-03" becomes 2026 and 3, and 2 is passed on because months are counted from zero there. A
  // bare year falls back to 1, its January.
  const [year, number = 1] = month.split("-").map(Number);
  return formatMonth(number - 1, "long", year);
}

/** Narrows an account's posts down. */
export function AccountFilterBar(props: AccountFilterBarProps) {
  const { filters, onChange, defaults, tags, account, isSelf, hasMonths } = props;
  const bar = useRef<HTMLDivElement>(null);
  const { replies, boosts, media, tagged, month } = filters;
  // Replies are compared with the defaults because a column starts with them shown. The other
  // filters count as a change as soon as they are set.
  const isChanged =
    Boolean(replies) !== Boolean(defaults.replies) || Boolean(boosts || media || tagged || month);

  // Filters are compared as JSON, since the parent may build an equal object anew for a draw. Tags
  // and the month field arrive later and move the controls, so they cause another scroll too.
  useEffect(() => {
    const element = bar.current;
    const active = [...(element?.querySelectorAll<HTMLElement>(".is-active") ?? [])];
    // Without an active control Math.min would give Infinity, so the bar stays where it is.
    if (!element || active.length === 0) return;
    // Centres the stretch from the leftmost to the rightmost active control. One at 300 that is 80
    // wide, in a bar of 400, leaves room for 320, so the bar scrolls to 300 - 160 = 140. A stretch
    // wider than the bar is shown from its left edge.
    const left = Math.min(...active.map(({ offsetLeft }) => offsetLeft));
    const span = Math.max(...active.map(({ offsetLeft, offsetWidth }) => offsetLeft + offsetWidth)) - left;
    const room = element.clientWidth - span;
    element.scrollTo({ left: room > 0 ? left - room / 2 : left, behavior: "smooth" });
  }, [JSON.stringify(filters), tags.length, hasMonths]);

  function toggle(name: Exclude<keyof AccountFilters, "month">, value: string, notice?: string) {
    const next = toggleFilter(filters, name, value);
    onChange(next);
    // Media and tags are announced only when switched on. Replies and boosts have a text for
    // either direction, so they are announced both ways.
    if (notice && (next[name] || name === "replies" || name === "boosts")) showToastNotice(notice);
  }

  function chooseMonth({ value, validity }: { value: string; validity: { valid: boolean } }) {
    // A half-typed month has an empty value but is invalid. Without this check it would pass for a
    // cleared field and drop the filters.
    if (!validity.valid) return;
    // A month stands alone: choosing one drops the other filters, and clearing it hands over an
    // empty set.
    onChange(value ? { month: value } : {});
    if (value) showToastNotice(t("Showing posts in {0}", [nameMonth(value)]));
  }

  // Gives 1 for the chosen tag and 0 for the rest, so sorting by the difference brings the chosen
  // one to the front, and the others keep their order.
  const isFirstTag = ({ name }: mastodon.v1.FeaturedTag) => Number(name === tagged);
  // Shared by the browser's own field and MonthPicker, so both keep to the same range. The latest
  // month is the current one in UTC, cut from the ISO date: "2026-03-14T…" gives "2026-03".
  const monthProps = {
    disabled: !account,
    value: month ?? "",
    min: EARLIEST_MONTH,
    max: new Date().toISOString().slice(0, 7),
    class: month ? "is-active" : undefined,
  };
  return (
    <div ref={bar} class="filter-bar account-filters">
      {isChanged ? (
        <button
          type="button"
          class="icon-btn"
          title={t("Reset filters")}
          aria-label={t("Reset filters")}
          onClick={() => onChange(defaults)}
        >
          <Icon icon="x" size="l" />
        </button>
      ) : (
        <Icon icon="filter" size="l" alt={t("Filters")} class="insignificant" />
      )}
      <label>
        <input
          type="checkbox"
          checked={Boolean(replies)}
          disabled={Boolean(month)}
          onChange={() => toggle("replies", "1", replies ? t("Hiding replies") : t("Showing replies"))}
        />
        {t("Replies")}
      </label>
      <label>
        <input
          type="checkbox"
          checked={!boosts}
          disabled={Boolean(month)}
          onChange={() => toggle("boosts", "0", boosts ? t("Showing boosts") : t("Hiding boosts"))}
        />
        {t("Boosts")}
      </label>
      <button
        type="button"
        class={media ? "is-active" : undefined}
        aria-pressed={Boolean(media)}
        onClick={() => toggle("media", "1", t("Showing posts with media"))}
      >
        {t("Media")}
      </button>
      {[...tags]
        .sort((a, b) => isFirstTag(b) - isFirstTag(a))
        .map(({ id, name }) => (
          <button
            key={id}
            type="button"
            class={name === tagged ? "is-active" : undefined}
            aria-pressed={name === tagged}
            onClick={() => toggle("tagged", name, t("Showing posts tagged with #{0}", [name]))}
          >
            <span class="bidi-isolate">
              <span class="more-insignificant">#</span>
              {name}
            </span>
          </button>
        ))}
      {hasMonths && (
        <>
          {hasMonthField() ? (
            <input
              type="month"
              aria-label={t("Month")}
              {...monthProps}
              onInput={({ currentTarget }) => chooseMonth(currentTarget)}
            />
          ) : (
            <MonthPicker {...monthProps} onInput={chooseMonth} />
          )}
          <button
            type="button"
            disabled={!account}
            onClick={() => {
              // The space at the end lets the user go on typing search words right after the
              // account.
              states.showSearchCommand = { query: `from:${isSelf ? "me" : account?.acct} ` };
            }}
          >
            <Icon
              icon="search"
              size="l"
              alt={isSelf ? t("Search my posts") : t("Search @{0}'s posts", [account?.username])}
            />
          </button>
        </>
      )}
    </div>
  );
}
