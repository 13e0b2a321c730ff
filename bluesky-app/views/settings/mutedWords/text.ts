import { differenceInDays, differenceInHours, INVISIBLE_CHARACTERS, now } from "../../../core/utils.ts";

/** A word as it is compared with posts: without its hashtag sign and whatever cannot be seen. */
export function sanitizeMutedWordValue(text: string): string {
  return text
    .trim()
    .replace(/^[#＃]/, "")
    .replace(INVISIBLE_CHARACTERS, "");
}

export const isExpired = (expiresAt: string | undefined): boolean =>
  expiresAt !== undefined && new Date(expiresAt).getTime() < now();

export function formatExpiration(expiresAt: string): string {
  if (isExpired(expiresAt)) return "Expired";
  const days = differenceInDays(expiresAt, now());
  if (days > 1) return `Expires in ${days} days`;
  const hours = differenceInHours(expiresAt, now());
  return `Expires in ${hours} hour${hours === 1 ? "" : "s"}`;
}
