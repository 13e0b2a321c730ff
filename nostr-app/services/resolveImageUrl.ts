import { eventServices } from "./events/eventServices.ts";
import { isInsecureUrl } from "./util/urlTests.ts";

/** The address that a picture is tried under first; none for one that is refused. */
export function resolveImageUrl(
  url: string,
  authorPubkey: string | undefined,
  isInsecureAllowed: boolean,
): { url: string | undefined; error: boolean } {
  if (!isInsecureAllowed && isInsecureUrl(url)) return { url: undefined, error: true };
  return { url: authorPubkey ? eventServices.peekValidUrl(url, authorPubkey) : url, error: false };
}
