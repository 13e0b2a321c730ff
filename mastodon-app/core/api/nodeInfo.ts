import { compareVersions, validate } from "compare-versions";
import { fetchWhole } from "../util/fetchWhole.ts";
import { isRecord } from "../util/isRecord.ts";
import { serverURL } from "../util/serverURL.ts";

const SCHEMA = "http://nodeinfo.diaspora.software/ns/schema/";

/** Reads what software a server runs. Servers list the same in several versions of the schema. */
export async function fetchNodeInfo(server = ""): Promise<object | undefined> {
  const address = /^https?:/.test(server) ? server : serverURL(server);
  const discovery = await fetchJSON(`${address.replace(/\/+$/, "")}/.well-known/nodeinfo`);
  const links = isRecord(discovery) && Array.isArray(discovery.links) ? discovery.links : [];
  const [best] = links
    .flatMap(({ rel, href }) => {
      const version = String(rel).startsWith(SCHEMA) && String(rel).slice(SCHEMA.length);
      return version && validate(version) && compareVersions(version, "2") <= 0 ? { version, href } : [];
    })
    .sort((a, b) => compareVersions(b.version, a.version));
  const nodeInfo = best && (await fetchJSON(best.href));
  return isRecord(nodeInfo) ? nodeInfo : undefined;
}

const fetchJSON = (address: string): Promise<unknown> =>
  fetchWhole(address, (answer) => (answer.ok ? answer.json() : undefined), { credentials: "omit" });
