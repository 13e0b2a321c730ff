import { setPreferences } from "../storage/preferences.ts";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";
import type { ApiClient } from "./clients.ts";
import type { InstanceInfo } from "./instance.ts";

/**
 * Learns what a server is and where it streams, and keeps it for the next start. Never fails: the client works
 * without that knowledge.
 * @param later when the rest may begin that nobody waits for
 */
export async function initInstance(client: ApiClient, domain: string, later?: Promise<void>): Promise<void> {
  const instance = await fetchInstance(client);
  if (!instance) return;
  const name = domain.toLowerCase();
  // Not under the name that it gives itself, which can be that of another server.
  keep("instances", { [name]: instance });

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

  void import("./nodeInfo.ts")
    .then(async ({ fetchNodeInfo }) => {
      // Behind the name in its people's handles there may be a web site that knows nothing of it, or speaks of itself.
      const own = await fetchNodeInfo(name).catch(() => undefined);
      const named = uri || ownDomain;
      return own ?? (named === name ? undefined : fetchNodeInfo(named));
    })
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

/**
 * Fetches what the user has chosen on the server. Call it once the client's account is the current one: it is kept
 * there.
 */
export async function initPreferences({ masto }: ApiClient): Promise<void> {
  const preferences = await masto.v1.preferences.fetch().catch(() => undefined);
  if (preferences) setPreferences(preferences);
}
