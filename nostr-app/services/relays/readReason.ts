/** The words with which a refusal begins that a client can act on. */
const KNOWN =
  /^(?:error:\s*)?(auth-required|blocked|duplicate|error|invalid|mute|pow|rate-limited|restricted)(?=:|$)/i;

/**
 * Characters. Any relay or Lightning server can send a text without end: the page would hang while patterns look through
 * it, and a toast of it cover the window.
 */
const MAX_LENGTH = 500;

export const cutReason = (text: string): string => text.slice(0, MAX_LENGTH);

/** What a relay gives as its reason, with the word that tells its sense in front: some write "ERROR: " before it. */
export function readReason(value: unknown): string {
  if (typeof value !== "string") return "";
  return cutReason(value).replace(KNOWN, (_, word: string) => word.toLowerCase());
}
