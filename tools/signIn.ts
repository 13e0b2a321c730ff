import type { BrowserContextOptions } from "playwright-core";
import type { RunningClient } from "./client.ts";

type StorageState = Exclude<BrowserContextOptions["storageState"], string | undefined>;

/** What the browser's storage holds for somebody who signed in by password. */
export async function createSignedInStorage(client: RunningClient, account: string): Promise<StorageState> {
  const known = client.accounts.find(({ handle }) => handle === account || handle.split(".")[0] === account);
  if (!known) {
    throw new Error(
      `No practice account "${account}"; there are ${client.accounts.map(({ handle }) => handle).join(", ")}`,
    );
  }
  const response = await fetch(`${client.dataServerUrl}/xrpc/com.atproto.server.createSession`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ identifier: known.handle, password: known.password }),
  });
  if (!response.ok)
    throw new Error(`${known.handle} could not sign in: ${response.status} ${await response.text()}`);
  const session: { accessJwt: string; refreshJwt: string; handle: string } = await response.json();
  const entries = { accessJwt: session.accessJwt, refreshJwt: session.refreshJwt, handle: session.handle };
  const localStorage = Object.entries(entries).map(([name, value]) => ({ name, value }));
  return { cookies: [], origins: [{ origin: client.clientUrl, localStorage }] };
}
