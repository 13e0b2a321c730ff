import type { NostrEvent } from "nostr-tools/core";

/** So relays refuse a date. */
const REFUSAL = /\b(created_at|timestamp|dated?|future|too (early|late|old))\b/i;
const JUST_NOW_SECONDS = 5 * 60;

/** Whether a relay has refused the date of an event that this device dates as of now. */
export function isClockDoubtful({ created_at }: Pick<NostrEvent, "created_at">, refusals: Error[]): boolean {
  const isNew = Math.abs(created_at - Date.now() / 1000) < JUST_NOW_SECONDS;
  return isNew && refusals.some(({ message }) => REFUSAL.test(message));
}
