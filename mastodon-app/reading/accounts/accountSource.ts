import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { getHost, isFrom } from "../../core/links/isFrom.ts";
import { getAccounts } from "../../core/storage/accounts.ts";
import { parseURL } from "../../core/util/domain.ts";
import { lookUpAccount } from "../people/lookUpAccount.ts";

type Account = mastodon.v1.Account;

export interface AccountSource {
  account: Account;
  /** The server under whose id it was found */
  instance: string;
}

/** Whether the user, or every visitor, reads by way of this server, and so believes what it tells of anybody. */
export const isTrusted = (instance: string): boolean =>
  instance === clientApi().instance || getAccounts().some((one) => one.instanceURL === instance);

/** Whether a stranger's server tells of another one's people. */
export const isHearsay = (account: Account, instance: string): boolean =>
  !isTrusted(instance) && !isFrom(account, instance);

/**
 * Where to read of somebody who is known by hearsay. Best as the user's own server knows them, else on their own. Throws where they can't be found.
 */
export async function findSource(account: Account, instance: string): Promise<AccountSource> {
  const { acct, url } = account;
  const name = acct.includes("@") ? acct : url;
  const own = clientApi().instance;
  const known = await lookUpAccount(name, own).catch(() => undefined);
  // The handles of a server's people can name another domain than its own.
  if (known && parseURL(known.url)?.host === getHost(instance)) return { account, instance };
  if (known) return { account: known, instance: own };
  const host = parseURL(url)?.host;
  const found = host && (await lookUpAccount(name, host));
  if (!found || !isFrom(found, host)) throw new Error(`No account ${name}`);
  return { account: found, instance: host };
}
