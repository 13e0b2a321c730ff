import type { BrowserContextOptions } from "playwright-core";
import type { ClientDescription } from "./clientDescription.ts";
import type { RunningClient } from "./runningClients.ts";

type StorageState = Exclude<BrowserContextOptions["storageState"], string | undefined>;

/** What a new browser holds so that the page at `origin` opens for an account, called by its name or the first part of it. */
export async function createSignedInState(
  client: ClientDescription,
  running: RunningClient,
  name: string,
  origin = running.clientUrl,
): Promise<StorageState> {
  const names = running.accounts.map((account) => client.describeAccount(account).name);
  const position = names.findIndex((known) => known === name || known.split(/[.@]/)[0] === name);
  const account = running.accounts[position];
  if (!account) throw new Error(`No practice account "${name}"; there are ${names.join(", ")}`);
  const entries = await client.createSignedInStorage(running, account);
  const localStorage = Object.entries(entries).map(([key, value]) => ({ name: key, value }));
  return { cookies: [], origins: [{ origin, localStorage }] };
}
