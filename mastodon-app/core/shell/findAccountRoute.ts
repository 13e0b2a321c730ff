import { clientApi } from "../api/clients.ts";
import type { AccountRequest } from "../state/sheetRequests.ts";

/** The page of an account that somebody has pressed on; a handle is looked up first. */
export async function findAccountRoute(request: AccountRequest): Promise<string> {
  const { account, instance: given } =
    typeof request === "object" && "account" in request ? request : { account: request, instance: undefined };
  const { masto, instance } = clientApi({ instance: given });
  if (typeof account === "object") return `/${instance}/a/${account.id}`;
  // Also a link to a profile can stand here.
  const [, host = "", user = ""] = /^https?:\/\/([^/]+)\/@([^/]+)/.exec(account) ?? [];
  const acct = user ? `${user}@${host}` : account.replace(/^@/, "");
  const found = await masto.v1.accounts.lookup({ acct });
  return `/${instance}/a/${found.id}`;
}
