import { config } from "../config.ts";

/** The part of a relay's information document that tells what it offers. */
interface RelayFeatures {
  software?: string;
  supported_nips?: number[];
  pubkey?: string;
}

/** It ranks its notes itself, so they must not be sorted anew. */
export function isAlgoRelay(info: RelayFeatures | null | undefined): boolean {
  return info?.software === config.algoRelaySoftwareUrl;
}

/** One can ask to join and to leave it. */
export function supportsRelayMembership(info: RelayFeatures | null | undefined): boolean {
  return Boolean(info?.supported_nips?.includes(43) && info.pubkey);
}
