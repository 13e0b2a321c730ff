import { decode, npubEncode } from "nostr-tools/nip19";

export function isValidPubkey(text: string): boolean {
  return /^[0-9a-f]{64}$/.test(text);
}

export function pubkeyToNpub(pubkey: string): string | null {
  return /^[0-9a-f]{64}$/i.test(pubkey) ? npubEncode(pubkey) : null;
}

/** The public key behind an npub or nprofile; anything else stays as it is, so a hex key may be given too. */
export function userIdToPubkey(userId: string, isStrict = false): string {
  if (!/^(npub1|nprofile1)/.test(userId)) return userId;
  try {
    const { type, data } = decode(userId);
    if (type === "npub") return data;
    if (type === "nprofile") return data.pubkey;
    throw new Error(`Unexpected code: ${type}`);
  } catch (error) {
    if (isStrict) throw new Error("Invalid id", { cause: error });
    console.error("Error decoding userId:", userId, error);
    return userId;
  }
}

/** Beginning and end of a code; `length` counts the characters that stay, from 12 on. */
export function formatNpub(npub: string, length = 12): string {
  const shown = Math.max(length, 12);
  if (shown >= 63) return npub;
  const start = Math.floor((shown - 5) / 2) + 5;
  return `${npub.slice(0, start)}...${npub.slice(start - shown)}`;
}

export function formatPubkey(pubkey: string): string {
  const npub = pubkeyToNpub(pubkey);
  return npub ? formatNpub(npub) : `${pubkey.slice(0, 4)}...${pubkey.slice(-4)}`;
}

export function formatUserId(userId: string): string {
  return userId.startsWith("npub1") ? formatNpub(userId) : formatPubkey(userId);
}
