import { parseURL } from "../util/domain.ts";

/** An address from outside as a link's `href`; nothing for one that could run as a script of this page. */
export function safeHref(address: string | null | undefined): string | undefined {
  const protocol = parseURL(address)?.protocol;
  return address && (protocol === "https:" || protocol === "http:") ? address : undefined;
}
