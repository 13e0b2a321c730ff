import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { askRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { isCurrentAccount } from "../../core/storage/accounts.ts";
import { getHandle } from "../accounts/accountPosts.ts";

type Account = mastodon.v1.Account;

export interface Related {
  /** The account as the user's own server knows it; ids of other servers mean somebody else there. */
  account?: Account;
  isSelf: boolean;
  relationship: Relationship | null;
}

export const NOBODY: Related = { isSelf: false, relationship: null };

/** Finds the account on the user's own server. Without an answer from there it stays unknown. */
async function findOnOwnServer(info: Account, instance: string): Promise<Account | undefined> {
  const { masto, instance: ownInstance, authenticated } = clientApi();
  if (!authenticated) return undefined;
  if (instance === ownInstance) return info;
  const handle = getHandle(info, instance);
  // Servers that can't find somebody answer with names that begin alike.
  const isMeant = (found: Account) =>
    (Boolean(info.url) && found.url === info.url) ||
    getHandle(found, ownInstance).toLowerCase() === handle.toLowerCase();
  try {
    const { accounts } = await masto.v2.search.list({ q: handle, type: "accounts", limit: 1, resolve: true });
    return accounts.find(isMeant);
  } catch {
    return undefined;
  }
}

/** How the user stands to an account that was read from any server */
export async function findRelated(info: Account, instance: string): Promise<Related> {
  const account = await findOnOwnServer(info, instance);
  if (!account) return NOBODY;
  if (isCurrentAccount(account.id, clientApi().instance))
    return { account, isSelf: true, relationship: null };
  const [relationship = null] = await askRelationships([account.id]);
  return { account, isSelf: false, relationship };
}
