import { decode } from "nostr-tools/nip19";
import { toHttpUrl } from "../../services/util/urlTests.ts";

const LINKED_TYPES = ["npub", "nprofile", "note", "nevent", "naddr"];

/** Where a link may lead: to a web address, to a code of the network (given without "nostr:"), or nowhere (""). */
export function nostrUrlTransform(url: string): string {
  if (toHttpUrl(url)) return url;
  const code = url.replace(/^nostr:/, "");
  try {
    return LINKED_TYPES.includes(decode(code).type) ? code : "";
  } catch {
    return "";
  }
}
