import type { NostrEvent } from "nostr-tools/core";
import { Relaysets } from "nostr-tools/kinds";
import { parseCoordinate } from "../../services/events/coordinates.ts";
import { normalizeUrl } from "../../services/util/url.ts";

/** A list of favourite relays, taken apart. */
export interface FavoriteTags {
  urls: string[];
  /** The `a` tags of the owner's relay sets, also of those that could not be found. */
  setTags: string[][];
  /** All that this client doesn't know. */
  otherTags: string[][];
}

/** The `d` value of the relay set that a tag names; "" when it names none of this owner's. */
export function getRelaySetId([name, coordinate = ""]: string[], ownerPubkey: string): string {
  if (name !== "a") return "";
  const { kind, pubkey, identifier } = parseCoordinate(coordinate);
  return kind === Relaysets && pubkey === ownerPubkey ? identifier : "";
}

export function parseFavoriteTags({ tags, pubkey }: Pick<NostrEvent, "tags" | "pubkey">): FavoriteTags {
  const urls = new Set<string>();
  const setTags = new Map<string, string[]>();
  const otherTags: string[][] = [];
  for (const tag of tags) {
    const [name, value] = tag;
    const url = name === "relay" && value ? normalizeUrl(value) : "";
    const setId = getRelaySetId(tag, pubkey);
    if (url) urls.add(url);
    else if (!setId) otherTags.push(tag);
    else if (!setTags.has(setId)) setTags.set(setId, tag);
  }
  return { urls: [...urls], setTags: [...setTags.values()], otherTags };
}

/** The items in the wanted order. Those that it doesn't name follow as they were; those that are gone stay away. */
export function reorder<T>(items: T[], wantedKeys: string[], getKey: (item: T) => string): T[] {
  const keys = items.map(getKey);
  const wanted = wantedKeys.flatMap((key) => items[keys.indexOf(key)] ?? []);
  return [...wanted, ...items.filter((item) => !wantedKeys.includes(getKey(item)))];
}

/** Makes in `newest` the change that leads from what was shown to what is wanted, and no other. */
export function applyDifference(newest: string[], shown: string[], wanted: string[]): string[] {
  const kept = newest.filter((item) => wanted.includes(item) || !shown.includes(item));
  const added = wanted.filter((item) => !shown.includes(item) && !kept.includes(item));
  return reorder([...kept, ...added], wanted, (item) => item);
}
