import { settings } from "../../settings.ts";
import { parseURL } from "../util/domain.ts";

/** Paths under which the servers of the network show a post. */
const POST_PATHS = [
  /^\/.+\/\d+$/,
  /^\/(@|users\/)[^/]+\/(statuses|posts)\/[\w-]+\/?$/i,
  /^\/notes\/[a-z\d]+$/i,
  /^\/(notice|objects)\/[a-z\d-]+$/i,
  /^\/@[^/]+\/post\/[\w-]+$/i,
  /^\/@[^/]+\/[a-z\d][a-z\d-]+[a-z\d]$/i,
  /^\/ap\/note\/[\w-]+$/i,
  /^\/[^/]+\/p\/\d+\.\d+$/i,
  /^\/fediverse\/post\/[a-z\d-]+$/i,
  /^\/v\/[a-z\d]+$/i,
];

/** A post in another copy of this client. Looks for the dot first and once: a link can be as long as a book. */
const OWN_ROUTE = /#\/(?=[^/]+\.[^/])[^/]+\/s\/./i;

/** Whether an address looks like that of a post. */
export function isMastodonLinkMaybe(address: string): boolean {
  const url = parseURL(address);
  if (!url) return false;
  const { hostname, pathname, hash } = url;
  const isBridged = settings.MIRELO_BRIDGE_HOSTS.includes(hostname) && pathname.startsWith("/r/http");
  return isBridged || OWN_ROUTE.test(hash) || POST_PATHS.some((path) => path.test(pathname));
}

/** The account whose collections page an address shows. */
export function parseCollectionLink(address: string): { domain: string; acct: string } | null {
  const url = parseURL(address);
  const [, acct] = url?.pathname.match(/^\/@([^/]+)\/collections(\/|$)/i) ?? [];
  return url && acct ? { domain: url.host.replace(/^www\./, ""), acct } : null;
}

/** The id under which a post's own server knows it, where the address tells. */
export function extractStatusID(path: string): string | null {
  return path.match(/\/@[^/@]+(?:@[^/]+)?\/(\d+)$/)?.[1] ?? path.match(/\/notice\/(\w+)$/i)?.[1] ?? null;
}

/** Turns a link into another web client into the address of the post itself. */
export function toPostAddress(link: string): string {
  const [, ownRoute] = link.match(/\/#\/((?=[^/]+\.[^/])[^/]+\/s\/.+)$/i) ?? [];
  if (ownRoute) return `https://${ownRoute.replace("/s/", "/@fakeUsername/")}`;
  return link
    .replace(/\/\/elk\.[^/]+\/(?=[^/]+\.[^/])(?=[^/]+\/)/i, "//")
    .replace(/\/\/trunks\.[^/]+\/status\/(?=[^/]+\.[^/])(?=[^/]+\/)/i, "//");
}

export function isForeignLink(address: string): boolean {
  const host = parseURL(address)?.hostname ?? "";
  return settings.MIRELO_FOREIGN_HOSTS.some((foreign) => host === foreign || host.endsWith(`.${foreign}`));
}
