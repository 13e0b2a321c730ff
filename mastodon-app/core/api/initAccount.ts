import { type AccountRecord, saveAccount, setCurrentAccountID } from "../storage/accounts.ts";
import type { ApiClient } from "./clients.ts";

const TIMEOUT_MS = 15_000;

/**
 * Checks a new token and keeps its account, which becomes the current one. Fails when the server doesn't accept it.
 */
export async function initAccount(
  client: ApiClient,
  domain: string,
  accessToken: string,
  vapidKey?: string,
  application?: AccountRecord["application"],
): Promise<void> {
  const requestInit = { signal: AbortSignal.timeout(TIMEOUT_MS) };
  const info = await client.masto.v1.accounts.verifyCredentials(undefined, { requestInit });
  const instanceURL = domain.toLowerCase();
  await saveAccount({ info, instanceURL, accessToken, vapidKey, application, createdAt: Date.now() });
  setCurrentAccountID(info.id, instanceURL);
}
