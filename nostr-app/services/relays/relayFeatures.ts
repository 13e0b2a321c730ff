import { config } from "../config.ts";
import { isValidPubkey } from "../events/userIds.ts";

/** The part of a relay's information document that tells what it offers. */
interface RelayFeatures {
  software?: string;
  supported_nips?: number[];
  pubkey?: string;
  self?: unknown;
}

/** The key that the relay itself signs with. Some name only that of who runs it, for both. */
export function getRelayKey(info: RelayFeatures | null | undefined): string | undefined {
  const { self, pubkey } = info ?? {};
  return typeof self === "string" && isValidPubkey(self) ? self : pubkey;
}

/** It ranks its notes itself, so they must not be sorted anew. */
export function isAlgoRelay(info: RelayFeatures | null | undefined): boolean {
  return info?.software === config.algoRelaySoftwareUrl;
}

/** One can ask to join and to leave it. */
export function supportsRelayMembership(info: RelayFeatures | null | undefined): boolean {
  return Boolean(info?.supported_nips?.includes(43) && getRelayKey(info));
}
