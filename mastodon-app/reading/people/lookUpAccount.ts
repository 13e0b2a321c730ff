import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { parseURL, toUnicode } from "../../core/util/domain.ts";
import { getHandle } from "../accounts/accountPosts.ts";

type Account = mastodon.v1.Account;

const VISITOR_LIMIT = 11;

/** Whether an address is that of the account, or of something below it. "/@anna2" is not below "/@anna". */
function belongsTo(account: Account, address: string): boolean {
  if (!account.url || !address.startsWith(account.url)) return false;
  return /^$|^[/?#]/.test(address.slice(account.url.length));
}

const PROFILE_PATH = /^\/(@[^/@]+)(@[^/@]+)?(\/(media|with_replies|featured|followers|following))?\/?$/;

/**
 * "@ann@a.example" for "https://a.example/@ann" and for the page "/@ann@a.example" that another server has of her;
 * nothing for an address of another form.
 */
export function readProfileAddress(address: string): string | undefined {
  const url = parseURL(address);
  if (!url || !/^https?:$/.test(url.protocol) || url.search || url.hash) return undefined;
  const [, name, server = `@${url.host}`] = PROFILE_PATH.exec(url.pathname) ?? [];
  return name && name + server;
}

const normalize = (handle: string) => toUnicode(handle.replace(/^@/, "")).toLowerCase();

/** Finds whom a handle or the address of a profile names, as the given server knows them. */
export async function lookUpAccount(name: string, instance?: string): Promise<Account> {
  const { masto, authenticated, instance: server } = clientApi({ instance });
  const search = async (q: string, limit: number) =>
    (await masto.v2.search.list({ q, type: "accounts", limit, resolve: authenticated })).accounts;

  try {
    const params: mastodon.rest.v1.LookupAccountParams = { acct: name };
    return await masto.v1.accounts.lookup({ ...params, ...{ skipWebfinger: false } });
  } catch {
    // Servers look up only people whom they know already.
  }
  const handle = readProfileAddress(name);
  const wanted = normalize(handle ?? name);
  // Servers that can't find somebody answer with names that begin alike.
  const isMeant = (account: Account) =>
    belongsTo(account, name) || normalize(getHandle(account, server)) === wanted;
  const found =
    (await search(name, authenticated ? 1 : VISITOR_LIMIT).catch(() => [])).find(isMeant) ??
    (handle && (await search(handle, 1)).find(isMeant));
  if (!found) throw new Error(`No account ${name}`);
  return found;
}
