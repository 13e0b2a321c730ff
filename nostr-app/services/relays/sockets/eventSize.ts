import { lookupMessage } from "../../../i18n/lookupMessage.ts";

/** Some relays take no more, and only close the connection. */
export const LARGE_EVENT_BYTES = 60_000;

export const describeSize = (bytes: number): string =>
  lookupMessage("Probably too large for this relay ({{size}} KB)", { size: Math.ceil(bytes / 1024) });
