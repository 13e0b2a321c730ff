/** The words with which a refusal begins that a client can act on. */
const KNOWN =
  /^(?:error:\s*)?(auth-required|blocked|duplicate|error|invalid|mute|pow|rate-limited|restricted)(?=:|$)/i;

/** What a relay gives as its reason, with the word that tells its sense in front: some write "ERROR: " before it. */
export function readReason(value: unknown): string {
  return typeof value === "string" ? value.replace(KNOWN, (_, word: string) => word.toLowerCase()) : "";
}
