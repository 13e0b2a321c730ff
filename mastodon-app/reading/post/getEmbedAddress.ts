import { parseURL } from "../../core/util/domain.ts";
import { parseInert } from "../../core/util/parseInert.ts";

/** The page that a link's player shows. It can only be embedded when it is served safely and from elsewhere. */
export function getEmbedAddress(html: string | null | undefined): string | undefined {
  if (!html || !/<iframe/i.test(html)) return undefined;
  const address = parseURL(parseInert(html).querySelector("iframe")?.getAttribute("src") ?? "");
  return address?.protocol === "https:" && address.origin !== location.origin ? address.href : undefined;
}
