/*
 * Builds the request that makes the app show an account's followers or the people it follows.
 * Pages come from a function that the list calls repeatedly, with `isFirst` set to start over. For
 * followers of somebody else on the user's own server, that function is wrapped so that familiar
 * people lead the list. The finished request is placed in the shared `states`.
 */
import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { PlacePaginator } from "../../core/api/paginator.ts";
import { msg, t } from "../../core/i18n/t.ts";
import { getFamiliarFollowers } from "../../core/kit/people/relationships.ts";
import type { AccountListRequest } from "../../core/state/sheetRequests.ts";
import { states } from "../../core/state/states.ts";
import { isCurrentAccount } from "../../core/storage/accounts.ts";

/** The kit's type leaves out that people can keep to themselves whom they follow. */
type Account = mastodon.v1.Account & { hideCollections?: boolean | null };
type FetchAccounts = NonNullable<AccountListRequest["fetchAccounts"]>;

const PAGE_SIZE = 80;

/**
 * The returned function keeps its paginator between calls, so each call gives the next page. A
 * call with `isFirst` replaces it and begins again from the start.
 */
function createPager(kind: "followers" | "following", id: string, instance: string): FetchAccounts {
  const { list } = clientApi({ instance }).masto.v1.accounts.$select(id)[kind];
  const open = () => new PlacePaginator(list.$raw, { limit: PAGE_SIZE });
  let pages = open();
  return async (isFirst) => {
    if (isFirst) pages = open();
    return pages.next();
  };
}

/** Followers whom the user knows come first, and only once. */
function putFamiliarFirst(id: string, fetchPage: FetchAccounts): FetchAccounts {
  // Outlives a single call because later pages have to leave out the same people.
  let familiar: readonly mastodon.v1.Account[] = [];
  return async (isFirst) => {
    // The familiar followers are fetched along with the first page only. If that fails, the empty
    // list lets the followers appear in their usual order.
    const [page, known] = await Promise.all([
      fetchPage(isFirst),
      isFirst ? getFamiliarFollowers(id).catch(() => []) : undefined,
    ]);
    if (known) familiar = known[0]?.accounts ?? [];
    // With A and B familiar, a first page of C, A becomes A, B, C, and a second page of B, D
    // becomes D. A page without a value stays without one, which keeps the end of the list
    // recognisable.
    const ids = new Set(familiar.map((account) => account.id));
    const others = page.value?.filter((account) => !ids.has(account.id));
    return { ...page, value: others && (isFirst ? [...familiar, ...others] : others) };
  };
}

/** Whom an account follows. */
const FOLLOWING_HEADING = msg("Following", "following.stats");

/** Opens who follows an account, or whom it follows. */
export function showAccountPeople(
  kind: "followers" | "following",
  account: Account,
  instance = clientApi().instance,
): void {
  const isSelf = isCurrentAccount(account.id, instance);
  const isOwnServer = instance === clientApi().instance;
  const fetchPage = createPager(kind, account.id, instance);
  const isFollowers = kind === "followers";
  // One's own followers and lists read from another server stay in the server's order; for the
  // latter, the id wouldn't fit the user's own server.
  const fetchAccounts =
    isFollowers && !isSelf && isOwnServer ? putFamiliarFirst(account.id, fetchPage) : fetchPage;
  // On the user's own lists the attribute that would hold for everybody is left out: `followedBy`
  // among followers, `following` among the followed.
  const request: AccountListRequest = {
    ...(isFollowers && { id: kind }),
    heading: isFollowers ? t("Followers") : t(FOLLOWING_HEADING),
    fetchAccounts,
    instance,
    isAboutRemote: account.acct.includes("@"),
    excludeRelationshipAttrs: isSelf ? [isFollowers ? "followedBy" : "following"] : [],
    blankCopy: account.hideCollections
      ? t("This user has chosen to not make this information available.")
      : undefined,
  };
  // The press that opens the sheet would close it again.
  setTimeout(() => {
    states.showGenericAccounts = request;
  });
}
