/*
 * Builds the tags that go into new events, each as an array with its name in front. Builders for
 * references add a relay where the event can be found, asking `eventServices` if the caller gives
 * none. Optional elements are empty strings until `finish` cuts them off at the end, so that the
 * places of the others hold.
 */
import type { NostrEvent } from "nostr-tools/core";
import { getReplaceableCoordinateFromEvent } from "./coordinates.ts";
import type { EmojiInfo } from "./emojis.ts";
import { eventServices } from "./eventServices.ts";

/**
 * Tags have no word for `both`: `buildRTag` leaves the marker out, and `parseRelayList` reads a
 * missing one as both.
 */
export type RelayScope = "read" | "write" | "both";

/** Empty elements at the end say nothing; those before others keep them in their places. */
function finish(tag: string[]): string[] {
  // `["e", id, "", ""]` becomes `["e", id]`, while `["e", id, "", "reply"]` keeps its gap, since
  // readers look for the marker in fourth place.
  return tag.slice(0, tag.findLastIndex((element) => element !== "") + 1);
}

/** A relay that has the event, for whoever looks for it. */
export function getEventHint(eventId: string): string {
  // An empty string rather than undefined, because it may have to hold the relay's place in a tag.
  return eventServices.getEventHints(eventId)[0] ?? "";
}

export const buildDTag = (value: string) => ["d", value];

/**
 * Here the author is the fourth element, where `buildETagWithMarker` has the marker and puts the
 * author fifth.
 */
export function buildETag(id: string, pubkey = "", hint = "", isUpperCase = false): string[] {
  return finish([isUpperCase ? "E" : "e", id, hint || getEventHint(id), pubkey]);
}

export function buildETagWithMarker(
  id: string,
  pubkey: string,
  hint: string,
  marker: "root" | "reply",
): string[] {
  return finish(["e", id, hint || getEventHint(id), marker, pubkey]);
}

export function buildATag(
  event: Pick<NostrEvent, "id" | "kind" | "pubkey" | "tags">,
  isUpperCase = false,
): string[] {
  // The tag names the coordinate, but relays are known by event id, so the hint is for this very
  // version.
  return finish([isUpperCase ? "A" : "a", getReplaceableCoordinateFromEvent(event), getEventHint(event.id)]);
}

export function buildRootATag(coordinate: string, hint = ""): string[] {
  // A coordinate contains no event id, so a hint can be found only if some version is in the
  // cache. Otherwise the relay's place stays empty before `root`.
  const known = hint ? undefined : eventServices.getReplaeableEventFromCache(coordinate);
  return finish(["a", coordinate, hint || (known ? getEventHint(known.id) : ""), "root"]);
}

export const buildITag = (value: string, isUpperCase = false) => [isUpperCase ? "I" : "i", value];

/**
 * Takes text as well, since comments on things outside the network name kinds such as `web`.
 */
export const buildKTag = (kind: number | string, isUpperCase = false) => [
  isUpperCase ? "K" : "k",
  String(kind),
];

export const buildPTag = (pubkey: string, isUpperCase = false) => [isUpperCase ? "P" : "p", pubkey];

export function buildQTag(id: string, relay?: string, pubkey?: string): string[] {
  // Without a relay the author is left out too; it would otherwise slip into the relay's place.
  if (!relay) return ["q", id];
  return pubkey ? ["q", id, relay, pubkey] : ["q", id, relay];
}

export const buildRTag = (url: string, scope: RelayScope) =>
  scope === "both" ? ["r", url] : ["r", url, scope];

export const buildTTag = (hashtag: string) => ["t", hashtag];

/**
 * The address of the emoji set is optional and vanishes from the tag when empty.
 */
export function buildEmojiTag({ shortcode, url, setAddress = "" }: EmojiInfo): string[] {
  return finish(["emoji", shortcode, url, setAddress]);
}

export const buildRelayTag = (url: string) => ["relay", url];

export const buildTitleTag = (title: string) => ["title", title];

export const buildServerTag = (url: string) => ["server", url];

/**
 * Holds one choice; a ballot with several has a tag for each.
 */
export const buildResponseTag = (optionId: string) => ["response", optionId];

/** Names this program as the sender. */
export const buildClientTag = () => ["client", "Corvane"];

/**
 * Needs no value, as `isNsfwEvent` looks only at the name.
 */
export const buildContentWarningTag = () => ["content-warning"];

/** Relays may take the event from its author only. */
export const buildProtectedTag = () => ["-"];
