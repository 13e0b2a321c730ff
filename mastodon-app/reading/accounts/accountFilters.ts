/** What an account's posts are narrowed down to; the members are the parameters of the page's address. */
export interface AccountFilters {
  replies?: string;
  /** Set to leave them out */
  boosts?: string;
  media?: string;
  tagged?: string;
  month?: string;
}

const NAMES = ["replies", "boosts", "media", "tagged"] as const;

/** A month is searched for, and nothing else counts then. */
export function readFilters(search: URLSearchParams): AccountFilters {
  const month = search.get("month") ?? undefined;
  if (getMonthBounds(month)) return { month };
  return Object.fromEntries(NAMES.flatMap((name) => (search.get(name) ? [[name, search.get(name)]] : [])));
}

/** The same filters with one of them set, or taken away when it has that value already; none goes with a month. */
export function toggleFilter(
  filters: AccountFilters,
  name: Exclude<keyof AccountFilters, "month">,
  value: string,
): AccountFilters {
  const { [name]: before, month: _, ...others } = filters;
  return before === value || (before && name !== "tagged") ? others : { ...others, [name]: value };
}

export const EARLIEST_MONTH = "1983-01";

const pad = (number: number) => String(number).padStart(2, "0");
const toDay = (date: Date) =>
  `${String(date.getFullYear()).padStart(4, "0")}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;

/** The days around a month, as a search wants them; nothing for what is no month. */
export function getMonthBounds(month: string | undefined): { after: string; before: string } | undefined {
  const [, year = "", number = ""] = /^(\d{4})-([01]\d)$/.exec(month ?? "") ?? [];
  if (!year || Number(year) < Number.parseInt(EARLIEST_MONTH, 10)) return undefined;
  return {
    after: toDay(new Date(Number(year), Number(number) - 1, 0)),
    before: toDay(new Date(Number(year), Number(number), 1)),
  };
}
