import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";
import { getClient } from "../../tools/flow.ts";

/** Somebody else does something, in their own client. */
export async function actAs(name: string, path: string, body: object = {}): Promise<{ id: string }> {
  resolveLocalhostNames();
  const { accounts } = getClient<MastodonNetwork>();
  const account = accounts.find((one) => one.name === name);
  if (!account) throw new Error(`Nobody is called ${name}`);
  const headers = {
    Authorization: `Bearer ${account.accessToken}`,
    "Content-Type": "application/json",
    "Idempotency-Key": crypto.randomUUID(),
  };
  const send = () =>
    fetch(`http://${account.server}/api/v1/${path}`, { method: "POST", headers, body: JSON.stringify(body) });
  // On a busy machine a line can break before the server hears of it; the key keeps a post from going out twice.
  const response = await send().catch(send);
  if (!response.ok) throw new Error(`${path}: ${response.status}`);
  return response.json();
}
