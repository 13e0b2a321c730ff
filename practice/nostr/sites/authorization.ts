import type { Event } from "nostr-tools/core";
import { isEvent } from "../relays/messages.ts";
import { verifyEvent } from "../signing.ts";

export const getTagValue = (event: Event, name: string): string | undefined =>
  event.tags.find((tag) => tag[0] === name)?.[1];

/** The signed event of an Authorization header; standard Base64 alone is taken. */
function readSignedHeader(header: string | undefined, kind: number): Event | undefined {
  const text = /^Nostr ((?:[A-Za-z0-9+/]{4})*(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?)$/i.exec(
    header ?? "",
  )?.[1];
  if (!text) return undefined;
  try {
    const event: unknown = JSON.parse(Buffer.from(text, "base64").toString("utf8"));
    return isEvent(event) && event.kind === kind && verifyEvent(event) ? event : undefined;
  } catch {
    return undefined;
  }
}

const HTTP_AUTH = 27235;
const MEDIA_AUTH = 24242;
const MAX_AGE_SECONDS = 60;
const withoutScheme = (url: string) => url.replace(/^https?:/, "");

/** Who has signed for exactly this request, if anybody has. */
export function readHttpAuth(header: string | undefined, method: string, url: string): string | undefined {
  const event = readSignedHeader(header, HTTP_AUTH);
  const isRecent = event && Math.abs(Date.now() / 1000 - event.created_at) <= MAX_AGE_SECONDS;
  const isForUrl = event && withoutScheme(getTagValue(event, "u") ?? "") === withoutScheme(url);
  return isRecent && isForUrl && getTagValue(event, "method") === method ? event.pubkey : undefined;
}

/** Who may do this to that file on a media server, if anybody has signed for it. */
export function readMediaAuth(
  header: string | undefined,
  action: string,
  sha256: string,
): string | undefined {
  const event = readSignedHeader(header, MEDIA_AUTH);
  if (!event || getTagValue(event, "t") !== action) return undefined;
  const isValid = Number(getTagValue(event, "expiration")) > Date.now() / 1000;
  const isForFile = event.tags.some(([name, value]) => name === "x" && value === sha256);
  return isValid && isForFile ? event.pubkey : undefined;
}
