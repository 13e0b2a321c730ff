import type { mastodon } from "masto";
import { createContext } from "preact";
import { getCurrentAccountID } from "../storage/accounts.ts";
import { memoize } from "../util/memoize.ts";

type FilterResult = mastodon.v1.FilterResult;
export type FilterPlace = mastodon.v2.FilterContext;

/** What a user's filters do to a post in one place: leave it out, cover its media, or fold it behind a notice. */
export type FilterDecision =
  false | { action: "hide" } | { action: "blur" | "warn"; titles: string[]; titlesStr: string };

/** The place that the posts of a list are shown in. Absent outside of lists. */
export const FilterContext = createContext<FilterPlace | undefined>(undefined);

/** Decides by the filters that the server found to match a post. Equal questions give the same object. */
export function isFiltered(
  results: readonly FilterResult[] | null | undefined,
  place?: FilterPlace,
): FilterDecision {
  const now = Date.now();
  // One damaged result must not take the whole list along.
  const known: readonly FilterResult[] = Array.isArray(results) ? results : [];
  // Before the decision is looked up: a filter can run out while the page is open.
  const valid = known.filter(
    (result) =>
      Array.isArray(result?.filter?.context) &&
      (!result.filter.expiresAt || Date.parse(result.filter.expiresAt) > now),
  );
  return valid.length && place ? decide(valid, place) : false;
}

const decide = memoize((results: FilterResult[], place: FilterPlace): FilterDecision => {
  const filters = results.map(({ filter }) => filter).filter(({ context }) => context.includes(place));
  const actions = filters.map(({ filterAction }) => filterAction);
  if (actions.includes("hide")) return { action: "hide" };
  // Some servers name no action.
  if (!actions.some(Boolean)) return false;
  const titles = filters.map(({ title }) => title);
  const action = actions.every((one) => one === "blur") ? "blur" : "warn";
  return { action, titles, titlesStr: titles.join(" • ") };
});

/** Leaves out the posts that the user's filters hide in a place. One's own always stay. */
export function filterStatuses<Post extends Pick<mastodon.v1.Status, "filtered" | "account">>(
  posts: readonly Post[] | null | undefined,
  place?: FilterPlace,
): readonly Post[] {
  if (!posts || !place) return posts ?? [];
  const me = getCurrentAccountID();
  return posts.filter(({ filtered, account }) => {
    const decision = isFiltered(filtered, place);
    return account.id === me || !(decision && decision.action === "hide");
  });
}
