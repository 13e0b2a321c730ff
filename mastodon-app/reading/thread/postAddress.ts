import { parseURL } from "../../core/util/domain.ts";
import { statusRoute } from "../post/statusRoute.ts";

/** How servers of different kinds write the address of a post; the first that fits gives its id. */
const PATTERNS = [
  /^\/@[^@/]+\/(?:statuses|posts)\/([^/]+)/i,
  /\/notes\/([^/]+)/i,
  /^\/(?:notice|objects)\/([a-z\d-]+)/i,
  /\/@[^@/]+\/post\/([^/]+)/i,
  /\/@[^@/]+@?[^/]+?\/([^/]+)/i,
  /^\/p\/[^/]+\/([^/]+)/i,
];

export function parsePostURL(address: string | null | undefined): { instance?: string; id?: string } {
  const url = parseURL(address ?? "");
  if (!url) return {};
  const id = PATTERNS.map((pattern) => pattern.exec(url.pathname)?.[1]).find(Boolean);
  return id ? { instance: url.host, id } : {};
}

/** The client's page of a post that stands at an address of the web. */
export function postURLToRoute(address: string | null | undefined): string | undefined {
  const { instance, id } = parsePostURL(address);
  return instance && id ? statusRoute(id, instance) : undefined;
}
