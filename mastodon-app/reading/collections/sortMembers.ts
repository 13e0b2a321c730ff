import type { mastodon } from "masto";
import { type Message, msg } from "../../core/i18n/t.ts";

type Account = mastodon.v1.Account;

export type CollectionSort = "date_added" | "name" | "last_active" | "most_followers";

export const COLLECTION_SORTS: readonly (readonly [CollectionSort, Message])[] = [
  ["date_added", msg("Date added")],
  ["name", msg("Name", "sort.name")],
  ["last_active", msg("Last active")],
  ["most_followers", msg("Most followers")],
];

const getName = ({ displayName, username, acct }: Account) => displayName || username || acct;
const getLastActive = ({ lastStatusAt }: Account) => (lastStatusAt ? Date.parse(lastStatusAt) : 0);

const COMPARERS: Record<Exclude<CollectionSort, "date_added">, (a: Account, b: Account) => number> = {
  name: (a, b) => getName(a).localeCompare(getName(b)),
  last_active: (a, b) => getLastActive(b) - getLastActive(a),
  most_followers: (a, b) => (b.followersCount ?? 0) - (a.followersCount ?? 0),
};

/** The members that the server told of, in the wanted order. Equal ones keep the order of the server. */
export function sortMembers(
  items: readonly { accountId?: string | null }[],
  accounts: readonly Account[],
  sort: CollectionSort,
): Account[] {
  const byId = new Map(accounts.map((account) => [account.id, account]));
  const members = items.flatMap(({ accountId }) => byId.get(accountId ?? "") ?? []);
  return sort === "date_added" ? members : members.sort(COMPARERS[sort]);
}
