/** Satoshis in short: 999, 1.3k, 2M. */
export function formatAmount(sats: number): number | string {
  if (sats < 1000) return sats;
  if (sats < 1_000_000) return `${Math.round(sats / 100) / 10}k`;
  return `${Math.round(sats / 100_000) / 10}M`;
}
