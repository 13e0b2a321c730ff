import { eventServices } from "./events/eventServices.ts";
import { isInsecureUrl } from "./util/urlTests.ts";

/** Anything else that names a scheme is no picture, whatever a stranger's event says. */
const OTHER_SCHEME = /^(?!https?:|data:image\/|blob:)[a-z][a-z\d+.-]*:/i;

/** The address that a picture is tried under first; none for one that is refused. */
export function resolveImageUrl(
  url: string,
  authorPubkey: string | undefined,
  isInsecureAllowed: boolean,
): { url: string | undefined; error: boolean } {
  if (!url.trim() || OTHER_SCHEME.test(url.trim()) || (!isInsecureAllowed && isInsecureUrl(url)))
    return { url: undefined, error: true };
  return { url: authorPubkey ? eventServices.peekValidUrl(url, authorPubkey) : url, error: false };
}
