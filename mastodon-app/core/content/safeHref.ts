import { parseURL } from "../util/domain.ts";

/** More than servers accept. The browser reads each address anew wherever it is drawn. */
const LONGEST = 20_000;

/** An address from outside as a link's `href`; nothing for one that could run as a script of this page. */
export function safeHref(address: string | null | undefined): string | undefined {
  if (address && address.length > LONGEST) return undefined;
  const protocol = parseURL(address)?.protocol;
  return address && (protocol === "https:" || protocol === "http:") ? address : undefined;
}
