import type { NostrEvent } from "nostr-tools/core";
import { getDefaultRelayUrls } from "../relays/relayUrls.ts";
import { normalizeUrl } from "../util/url.ts";
import { isOnionUrl, isWebsocketUrl } from "../util/urlTests.ts";
import type { RelayScope } from "./tagBuilders.ts";

export interface RelayList {
  write: string[];
  read: string[];
  /** The list as its owner wrote it, also with what `write` and `read` leave out. */
  originalRelays: { url: string; scope: RelayScope }[];
}

/** Who lists more has listed all relays there are, which says nothing. */
export const MAX_LISTED_RELAYS = 8;

/** Nobody asks more of one's own relays than this. */
const MAX_OWN_RELAYS = 16;

/**
 * Where the user's own lists may be. Others pass by a list of relays that is too long, but the user's clients have
 * written to all of them.
 */
export function listWriteRelays({ write, originalRelays }: RelayList): string[] {
  const listed = originalRelays.filter(({ url, scope }) => scope !== "read" && !isOnionUrl(url));
  if (listed.length <= MAX_LISTED_RELAYS) return write;
  return [...new Set([...write, ...listed.map(({ url }) => url)])].slice(0, MAX_OWN_RELAYS);
}

/** Where a user writes and reads; the default relays stand in for what the list doesn't tell. */
export function parseRelayList(
  event: Pick<NostrEvent, "tags"> | null | undefined,
  isOnionFilteredOut = true,
): RelayList {
  const originalRelays = (event?.tags ?? []).flatMap(([name, value = "", marker]) => {
    const url = name === "r" && isWebsocketUrl(value) ? normalizeUrl(value) : "";
    const scope: RelayScope = marker === "read" || marker === "write" ? marker : "both";
    return url ? [{ url, scope }] : [];
  });
  const listFor = (unwanted: RelayScope) => {
    const urls = originalRelays
      .filter(({ url, scope }) => scope !== unwanted && !(isOnionFilteredOut && isOnionUrl(url)))
      .map(({ url }) => url);
    return urls.length > 0 && urls.length <= MAX_LISTED_RELAYS ? urls : getDefaultRelayUrls();
  };
  return { write: listFor("read"), read: listFor("write"), originalRelays };
}
