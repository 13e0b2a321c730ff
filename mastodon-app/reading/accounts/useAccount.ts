import type { mastodon } from "masto";
import { getNewestAccount } from "../../core/api/newestAccounts.ts";
import { accountKey } from "../../core/state/accountKey.ts";
import { states } from "../../core/state/states.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { type Loaded, useLoaded } from "../lists/useLoaded.ts";
import { fetchAccount } from "./accountPosts.ts";

/**
 * The account that a page is about: what is known of it at once, the rest as it comes. It follows what the user changes
 * on the page.
 */
export function useAccount(id: string, instance: string): Loaded<mastodon.v1.Account | undefined> {
  const key = accountKey(id, instance);
  const value = useEntry(states.accounts, key);
  const loaded = useLoaded(async () => {
    states.accounts[key] = getNewestAccount(await fetchAccount(id, instance), instance);
    return null;
  }, null);
  return { ...loaded, value };
}
