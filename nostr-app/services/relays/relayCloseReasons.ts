/** Reasons that tell of the connection and not of the relay's will: nobody needs to hear of them. */
export const EXPECTED_RELAY_CLOSE_REASONS: readonly string[] = [
  "closed by caller",
  "relay connection errored",
  "relay connection failed",
  "relay connection timed out",
  "relay connection closed",
  "pingpong timed out",
  "relay connection closed by us",
];

export function isExpectedRelayCloseReason(reason: string): boolean {
  return EXPECTED_RELAY_CLOSE_REASONS.includes(reason);
}
