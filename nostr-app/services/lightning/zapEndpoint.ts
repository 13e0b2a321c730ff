import { bech32 } from "@scure/base";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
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

function readEndpointUrl(lightningAddress: string): string | undefined {
  try {
    const url = toEndpointUrl(lightningAddress);
    return URL.canParse(url) ? url : undefined;
  } catch (error) {
    console.error("[zaps] the Lightning address can't be read:", error);
    return undefined;
  }
}

/** Null for who can't be zapped. Fails when their server could not be asked. */
export async function fetchZapEndpoint(
  profile: Pick<Profile, "lightningAddress">,
): Promise<ZapEndpoint | null> {
  const { lightningAddress } = profile;
  if (!lightningAddress) console.warn("Profile has no lightning address", profile);
  const lnurl = lightningAddress && readEndpointUrl(lightningAddress);
  if (!lnurl) return null;
  const answer = await fetchJson(lnurl).catch((error: unknown) => {
    console.error("[zaps] the Lightning server can't be asked:", error);
    // What is no JSON is an answer all the same.
    if (error instanceof SyntaxError) return null;
    throw new Error(lookupMessage("Try again later or check your connection"), { cause: error });
  });
  const callback = readText(answer, "callback");
  if (!callback || Object(answer).allowsNostr === false) return null;
  return { callback, lnurl, nostrPubkey: readText(answer, "nostrPubkey") };
}

/** The same for who doesn't need to know why there is none. */
export const getZapEndpoint = (profile: Pick<Profile, "lightningAddress">): Promise<ZapEndpoint | null> =>
  fetchZapEndpoint(profile).catch(() => null);
