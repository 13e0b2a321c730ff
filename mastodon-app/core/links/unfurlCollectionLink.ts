import { clientApi } from "../api/clients.ts";
import { states, type UnfurledLink } from "../state/states.ts";
import { parseCollectionLink } from "./linkShapes.ts";

/** Finds the account behind a link to its collections page. */
export async function unfurlCollectionLink(link: string): Promise<UnfurledLink | undefined> {
  const target = parseCollectionLink(link);
  if (!target) return undefined;
  const { acct, domain } = target;
  const address = `${acct}@${domain}`;
  const { masto } = clientApi({ instance: domain });
  const account =
    states.accounts[address] ?? (await masto.v1.accounts.lookup({ acct }).catch(() => undefined));
  if (!account) return undefined;
  states.accounts[address] = account;
  const result = {
    id: account.id,
    instance: domain,
    url: `/${domain}/a/${account.id}/c`,
    collections: true,
  } as const;
  states.unfurledLinks[link] = result;
  return result;
}
