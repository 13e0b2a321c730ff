import { getClientAddress } from "../util/clientAddress.ts";

let servers: Promise<string[]> | undefined;

/** Names of servers to suggest, from a file beside the client's scripts. */
export function loadKnownServers(): Promise<string[]> {
  servers ??= fetch(getClientAddress("./servers.json"))
    .then((response) => response.json())
    .then((list: unknown) => (Array.isArray(list) ? list.filter((name) => typeof name === "string") : []))
    .catch(() => {
      servers = undefined;
      return [];
    });
  return servers;
}
