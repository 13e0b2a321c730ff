/*
 * Draws what a search has found, one section for each kind of thing. The posts are filtered first,
 * then the sections are put in order by what is left, and each section takes its list from a table
 * under the same key as its results. The search state comes from outside, and its phase decides
 * whether an empty section shows a loader, a sentence or nothing.
 */
import type { ComponentChildren } from "preact";
import { hashtagRoute } from "../../core/content/hashtagRoute.ts";
import { type Message, msg, t } from "../../core/i18n/t.ts";
import { CollectionCard } from "../../core/kit/collections/CollectionCard.tsx";
import { GuardedRow } from "../../core/kit/GuardedRow.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { useUnbarredPosts } from "../../core/state/useUnbarredPosts.ts";
import { StatusView } from "../post/StatusView.tsx";
import type { SearchResults, SearchState, SearchType } from "./useSearchRun.ts";

interface Section {
  key: keyof SearchResults;
  heading: Message;
  seeMore?: Message;
  empty?: Message;
}

/**
 * The order here is the order on the page among sections that are equally full or empty. Headings
 * are messages that are translated while drawing. Collections have no link to more, as they are no
 * search type of their own, and no sentence for when there are none.
 */
const SECTIONS: readonly Section[] = [
  {
    key: "accounts",
    heading: msg("Accounts"),
    seeMore: msg("See more accounts"),
    empty: msg("No accounts found."),
  },
  {
    key: "hashtags",
    heading: msg("Hashtags"),
    seeMore: msg("See more hashtags"),
    empty: msg("No hashtags found."),
  },
  { key: "collections", heading: msg("Collections") },
  {
    key: "statuses",
    heading: msg("Posts"),
    seeMore: msg("See more posts"),
    empty: msg("No posts found."),
  },
];

/** What has results comes first, unless one kind is wanted. */
export function arrangeSections(results: SearchResults, type: SearchType | undefined): readonly Section[] {
  // The wanted kind keeps its section even when nothing was found, so that its sentence can be
  // shown.
  if (type) return SECTIONS.filter(({ key }) => key === type);
  const isFilled = ({ key }: Section) => results[key].length > 0;
  // Empty collections are left out altogether. With hashtags and posts found but no accounts, the
  // order becomes hashtags, statuses, accounts.
  const others = SECTIONS.filter((section) => !isFilled(section) && section.key !== "collections");
  return [...SECTIONS.filter(isFilled), ...others];
}

interface ItemsProps {
  state: SearchState;
  instance: string;
}

function HashtagItems({ state: { results }, instance }: ItemsProps) {
  return (
    <ul class="link-list hashtag-list">
      {results.hashtags.map((tag) => (
        <GuardedRow key={tag.name}>
          {() => {
            // The uses go through Number because adding text would join it: "3" and "4" make 7,
            // not "034". Without a history the sum is undefined, and a day without uses makes it
            // NaN; both count as false below, so no number is shown. As this runs inside the row's
            // function, a malformed tag fails in its own row.
            const uses = tag.history?.reduce((sum, day) => sum + Number(day.uses), 0);
            return (
              <li>
                <Link to={hashtagRoute(tag.name, instance)}>
                  <Icon icon="hashtag" alt="#" /> <span>{tag.name}</span>
                  {Boolean(uses) && <small class="count insignificant">{shortenNumber(uses ?? 0)}</small>}
                </Link>
              </li>
            );
          }}
        </GuardedRow>
      ))}
    </ul>
  );
}

const LISTS: Record<keyof SearchResults, (props: ItemsProps) => ComponentChildren> = {
  accounts: ({ state: { results, relationships }, instance }) => (
    <ul class="found-accounts">
      {results.accounts.map((account) => (
        <li key={account.id}>
          <AccountBlock
            account={account}
            instance={instance}
            showStats
            relationship={relationships[account.id]}
          />
        </li>
      ))}
    </ul>
  ),
  hashtags: HashtagItems,
  collections: ({ state: { results }, instance }) => (
    <ul class="collection-list">
      {results.collections.map((collection) => (
        <GuardedRow key={collection.id}>
          {() => (
            <li>
              <CollectionCard collection={collection} instance={instance} size="l" />
            </li>
          )}
        </GuardedRow>
      ))}
    </ul>
  ),
  // The link must stay a direct child of its row: the j and k keys of SearchScreen look for
  // exactly that path.
  statuses: ({ state: { results }, instance }) => (
    <ul class="timeline">
      {results.statuses.map((status) => (
        <li key={status.id} class="timeline-row">
          <Link class="status-link" to={`/${instance}/s/${status.id}`}>
            <StatusView status={status} instance={instance} />
          </Link>
        </li>
      ))}
    </ul>
  ),
};

export interface SearchResultListProps extends ItemsProps {
  type: SearchType | undefined;
  /** The same search for one kind of thing */
  toTyped: (type: string) => string;
}

export function SearchResultList({ state: found, instance, type, toTyped }: SearchResultListProps) {
  // Filtering comes before arranging, so a posts section that loses all its posts here is treated
  // as empty.
  const statuses = useUnbarredPosts(found.results.statuses);
  const state = { ...found, results: { ...found.results, statuses } };
  const { results, phase } = state;
  const sections = arrangeSections(results, type);
  // All come with one answer, and one sentence about it is enough.
  const awaited = sections.find(({ key }) => results[key].length === 0)?.key;
  // While an untyped search loads with nothing to show yet, accounts, hashtags and posts each get
  // a loader, but only the first of them is marked as the answer. After an error, empty sections
  // keep just their heading.
  return sections.map(({ key, heading, seeMore, empty }) => {
    const List = LISTS[key];
    return (
      <section key={key}>
        {!type && (
          <h2 class="timeline-header">
            {t(heading)}{" "}
            {seeMore && (
              <Link to={toTyped(key)} class="icon-btn">
                <Icon icon="arrow-right" alt={t("See more")} />
              </Link>
            )}
          </h2>
        )}
        {results[key].length > 0 ? (
          <>
            <List state={state} instance={instance} />
            {!type && seeMore && (
              <p class="ui-state">
                <Link to={toTyped(key)} class="btn plain">
                  {t(seeMore)} <Icon icon="arrow-right" />
                </Link>
              </p>
            )}
          </>
        ) : (
          // One kind alone has its loader below.
          phase !== "error" &&
          (phase !== "loading" || !type) && (
            <p class="ui-state insignificant">
              {phase === "loading" ? <Loader isAnswer={key === awaited} /> : empty && t(empty)}
            </p>
          )
        )}
      </section>
    );
  });
}
