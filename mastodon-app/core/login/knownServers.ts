import { getClientAddress } from "../util/clientAddress.ts";
import { fetchWhole } from "../util/fetchWhole.ts";

let servers: Promise<string[]> | undefined;

/** Names of servers to suggest, from a file beside the client's scripts. */
export function loadKnownServers(): Promise<string[]> {
  servers ??= fetchWhole(getClientAddress("./servers.json"), (answer) => answer.json())
    .then((list: unknown) => (Array.isArray(list) ? list.filter((name) => typeof name === "string") : []))
    .catch(() => {
      servers = undefined;
      return [];
    });
  return servers;
}
