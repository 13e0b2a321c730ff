/** What people usually give, in satoshis. */
export const donationAmounts = [
  { amount: 1000, emoji: "☕️", label: "1k" },
  { amount: 10_000, emoji: "🍜", label: "10k" },
  { amount: 100_000, emoji: "🍣", label: "100k" },
  { amount: 1_000_000, emoji: "✈️", label: "1M" },
] as const;
