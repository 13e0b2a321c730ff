import type { ComponentChildren } from "preact";
import { clientApi } from "../../api/clients.ts";
import { RichText } from "../../i18n/RichText.tsx";
import { t } from "../../i18n/t.ts";
import type { SearchEntry } from "../../state/searchHistory.ts";
import { includesTyped } from "../../util/typedText.ts";

export interface SearchSuggestion {
  label: ComponentChildren;
  /** A route of the client */
  to: string;
  icon: string;
}

export interface ListedSuggestion extends SearchSuggestion {
  key: string;
  queryType: string | null;
  /** Taken from what was searched before */
  entry?: SearchEntry;
}

const HASHTAG = /^([#＃]?)(.*)$/s;

/** Only what would lead elsewhere is written otherwise; letters of all scripts stay readable. */
const encodeTag = (tag: string) => tag.replace(/[%/?#]/g, encodeURIComponent);

/** The typed text as it is searched for: phones add blanks at its end, and capitals at its start. */
export const readQuery = (typed: string) =>
  typed.trim().replace(/^https?:/i, (scheme) => scheme.toLowerCase());

/** @param instance the server that is searched */
export function getSearchSuggestion(
  query: string,
  queryType: string | null | undefined,
  instance: string,
): SearchSuggestion {
  const server = instance === clientApi().instance ? "" : `/${instance}`;
  const to = `${server}/search?q=${encodeURIComponent(query)}`;
  if (queryType === "statuses") {
    const label = (
      <RichText text="Posts with <0>{query}</0>" values={{ query }} components={[<q key="0" />]} />
    );
    return { label, to: `${to}&type=statuses`, icon: "document" };
  }
  if (queryType === "accounts") {
    const label = (
      <RichText text="Accounts with <0>{query}</0>" values={{ query }} components={[<q key="0" />]} />
    );
    return { label, to: `${to}&type=accounts`, icon: "group" };
  }
  if (queryType === "hashtags") {
    const [, sign = "", tag = ""] = HASHTAG.exec(query) ?? [];
    const hashtag = `${sign || "#"}${tag}`;
    const label = (
      <RichText
        text="Posts tagged with <0>{hashtag}</0>"
        values={{ hashtag }}
        components={[<mark key="0" />]}
      />
    );
    return { label, to: `/${instance}/t/${encodeTag(tag)}`, icon: "hashtag" };
  }
  const label = (
    <>
      {query} <small class="insignificant">‒ {t("accounts, hashtags & posts")}</small>
    </>
  );
  return { label, to, icon: "search" };
}

interface Candidate extends ListedSuggestion {
  isTop: boolean;
  isHidden?: boolean;
}

/** What a typed text can mean, likeliest first. */
export function listSuggestions(
  typed: string,
  type: string | null,
  instance: string,
  recent: readonly SearchEntry[],
): ListedSuggestion[] {
  const query = readQuery(typed);
  if (!query) return [];
  const isAddress = /^https?:\/\//.test(query);
  const hasSpace = /\s/.test(query);
  const suggest = (queryType: string | null, isTop: boolean, isHidden = false): Candidate => ({
    ...getSearchSuggestion(query, queryType, instance),
    key: `new ${queryType}`,
    queryType,
    isTop,
    isHidden,
  });
  const known = recent
    .filter((entry) => entry.query !== query && includesTyped(entry.query, query))
    .slice(0, 2)
    .map(
      (entry): Candidate => ({
        ...getSearchSuggestion(entry.query, entry.queryType, instance),
        key: `${entry.query} ${entry.queryType} ${entry.timestamp}`,
        queryType: entry.queryType,
        entry,
        isTop: false,
      }),
    );
  const lookUp: Candidate = {
    label: <RichText text="Look up <0>{query}</0>" values={{ query }} components={[<mark key="0" />]} />,
    to: `/${query}`,
    icon: "arrow-right",
    key: "look up",
    queryType: null,
    isTop: true,
    isHidden: !isAddress,
  };
  const candidates = [
    suggest(null, !type && !hasSpace, Boolean(type)),
    ...known,
    suggest("statuses", hasSpace, isAddress),
    suggest("hashtags", /^[#＃]/.test(query), /^[@＠]/.test(query) || isAddress || hasSpace),
    lookUp,
    suggest("accounts", false),
  ];
  const weigh = (each: Candidate) => Number(type ? each.queryType === type : each.isTop);
  return candidates.sort((a, b) => weigh(b) - weigh(a)).filter(({ isHidden }) => !isHidden);
}
