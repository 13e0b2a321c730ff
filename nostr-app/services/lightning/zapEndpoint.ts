import { bech32 } from "@scure/base";
import type { Profile } from "../events/profile.ts";
import { readText } from "../util/readText.ts";
import { fetchJson } from "./fetchJson.ts";

/** Where somebody's Lightning server takes zaps. */
export interface ZapEndpoint {
  /** Gives invoices. */
  callback: string;
  /** The address that names the server, as plain text. */
  lnurl: string;
  /** The key with which the server signs receipts. */
  nostrPubkey?: string | undefined;
}

/** Such codes are longer than others of their kind may be. */
const MAX_CODE_LENGTH = 1000;

function toEndpointUrl(lightningAddress: string): string {
  const [name = "", domain] = lightningAddress.split("@");
  if (domain) return `https://${domain}/.well-known/lnurlp/${name}`;
  const code = bech32.decodeUnsafe(lightningAddress, MAX_CODE_LENGTH);
  if (!code) throw new Error(`Not a Lightning address: ${lightningAddress}`);
  return new TextDecoder().decode(bech32.fromWords(code.words));
}

/** Never fails: null for who can't be zapped. */
export async function getZapEndpoint(
  profile: Pick<Profile, "lightningAddress">,
): Promise<ZapEndpoint | null> {
  if (!profile.lightningAddress) {
    console.warn("Profile has no lightning address", profile);
    return null;
  }
  try {
    const lnurl = toEndpointUrl(profile.lightningAddress);
    const answer = await fetchJson(lnurl);
    const callback = readText(answer, "callback");
    if (!callback || Object(answer).allowsNostr === false) return null;
    return { callback, lnurl, nostrPubkey: readText(answer, "nostrPubkey") };
  } catch (error) {
    console.error("[zaps] the Lightning server can't be asked:", error);
    return null;
  }
}
