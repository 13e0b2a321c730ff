import { compareVersions, validate } from "compare-versions";
import { saveAccount, setCurrentAccountID } from "../storage/accounts.ts";
import { setPreferences } from "../storage/preferences.ts";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";
import { serverURL } from "../util/serverURL.ts";
import { type ApiClient, toDomain } from "./clients.ts";
import type { InstanceInfo } from "./instance.ts";

const SIGN_IN_TIMEOUT_MS = 15_000;
const NODE_INFO_TIMEOUT_MS = 15_000;
const NODE_INFO_SCHEMA = "http://nodeinfo.diaspora.software/ns/schema/";

/**
 * Learns what a server is and where it streams, and keeps it for the next start. Never fails: the client works
 * without that knowledge.
 * @param later when the rest may begin that nobody waits for
 */
export async function initInstance(client: ApiClient, domain: string, later?: Promise<void>): Promise<void> {
  const instance = await fetchInstance(client);
  if (!instance) return;
  const { uri, domain: ownDomain } = instance;
  const name = domain.toLowerCase();
  const ownName = toDomain(ownDomain || uri);
  keep("instances", { ...(ownName && { [ownName]: instance }), [name]: instance });

  if (later) void later.then(() => learnMore(client, instance, name));
  else learnMore(client, instance, name);
}

/** Opens the way to the server's stream, and learns what software it runs. The first posts wait for neither. */
function learnMore(
  client: ApiClient,
  { uri, domain: ownDomain, urls, configuration }: InstanceInfo,
  name: string,
) {
  const streamingURL = configuration?.urls?.streaming ?? urls?.streamingApi;
  if (streamingURL && "WebSocket" in globalThis) void client.startStreaming(streamingURL).catch(() => {});

  void fetchNodeInfo(uri || ownDomain)
    .catch(() => undefined)
    .then((nodeInfo) => keep("nodeInfos", nodeInfo ? { [name]: nodeInfo } : {}));
}

async function fetchInstance({ masto }: ApiClient): Promise<InstanceInfo | undefined> {
  for (const version of [masto.v2, masto.v1]) {
    const instance = await version.instance.fetch().catch(() => undefined);
    if (instance) return instance;
  }
  return undefined;
}

/** Adds to one of the objects that hold something for each server. */
function keep(key: string, entries: Record<string, unknown>): void {
  store.local.setJSON(key, { ...store.local.getJSON(key, isRecord), ...entries });
}

/** Reads what software a server runs. Servers list the same in several versions of the schema. */
async function fetchNodeInfo(server = ""): Promise<object | undefined> {
  const address = /^https?:/.test(server) ? server : serverURL(server);
  const discovery = await fetchJSON(`${address.replace(/\/+$/, "")}/.well-known/nodeinfo`);
  const links = isRecord(discovery) && Array.isArray(discovery.links) ? discovery.links : [];
  const [best] = links
    .flatMap(({ rel, href }) => {
      const version = String(rel).startsWith(NODE_INFO_SCHEMA) && String(rel).slice(NODE_INFO_SCHEMA.length);
      return version && validate(version) && compareVersions(version, "2") <= 0 ? { version, href } : [];
    })
    .sort((a, b) => compareVersions(b.version, a.version));
  const nodeInfo = best && (await fetchJSON(best.href));
  return isRecord(nodeInfo) ? nodeInfo : undefined;
}

async function fetchJSON(address: string): Promise<unknown> {
  const signal = AbortSignal.timeout(NODE_INFO_TIMEOUT_MS);
  const response = await fetch(address, { credentials: "omit", signal });
  return response.ok ? response.json() : undefined;
}

/**
 * Checks a new token and keeps its account, which becomes the current one. Fails when the server doesn't accept it.
 */
export async function initAccount(
  client: ApiClient,
  domain: string,
  accessToken: string,
  vapidKey?: string,
): Promise<void> {
  const requestInit = { signal: AbortSignal.timeout(SIGN_IN_TIMEOUT_MS) };
  const info = await client.masto.v1.accounts.verifyCredentials(undefined, { requestInit });
  const instanceURL = domain.toLowerCase();
  await saveAccount({ info, instanceURL, accessToken, vapidKey, createdAt: Date.now() });
  setCurrentAccountID(info.id, instanceURL);
}

/**
 * Fetches what the user has chosen on the server. Call it once the client's account is the current one: it is kept
 * there.
 */
export async function initPreferences({ masto }: ApiClient): Promise<void> {
  const preferences = await masto.v1.preferences.fetch().catch(() => undefined);
  if (preferences) setPreferences(preferences);
}
