import type { mastodon } from "masto";

/** An account and what it has done with a post: "favourite", "reblog". */
export type ListedAccount = mastodon.v1.Account & { _types?: readonly string[] };

/** Whoever stands in a list several times stands there once, with all that they did. */
export function mergeAccounts(accounts: readonly ListedAccount[]): ListedAccount[] {
  const merged = new Map<string, ListedAccount>();
  for (const account of accounts) {
    if (!account?.id) continue;
    const known = merged.get(account.id);
    const types = [...(known?._types ?? []), ...(account._types ?? [])];
    merged.set(account.id, { ...(known ?? account), _types: types });
  }
  return [...merged.values()];
}
