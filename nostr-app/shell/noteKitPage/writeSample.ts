import { sha256 } from "@noble/hashes/sha2.js";
import type { NostrEvent } from "nostr-tools/core";
import { neventEncode, npubEncode } from "nostr-tools/nip19";
import { finalizeEvent, getPublicKey } from "nostr-tools/pure";
import { config } from "../../services/config.ts";

/** Notes under one heading, as a feed would show them: well filled ones first, then sparse ones, then broken ones. */
export interface NoteSamples {
  title: string;
  notes: NostrEvent[];
  /** Drawn as on their own page. */
  areFull?: boolean;
}

const MINUTE_SECONDS = 60;
const nowSeconds = Math.floor(Date.now() / 1000);
let count = 0;

/** The practice network makes its people's keys from their names, so samples can come from people whom it knows. */
const getKey = (name: string) => sha256(new TextEncoder().encode(`corvane practice ${name}`));
export const getPubkey = (name: string) => getPublicKey(getKey(name));

/** Each sample is some minutes older than the one before, unless its time is the point. */
export function write(
  author: string,
  kind: number,
  content: string,
  tags: string[][] = [],
  created_at = nowSeconds - ++count * 7 * MINUTE_SECONDS,
): NostrEvent {
  return finalizeEvent({ kind, content, tags, created_at }, getKey(author));
}

export const mention = (name: string) => `nostr:${npubEncode(getPubkey(name))}`;
export const quote = ({ id, pubkey }: NostrEvent) => `nostr:${neventEncode({ id, author: pubkey })}`;
export const inMinutes = (minutes: number) => String(nowSeconds + minutes * MINUTE_SECONDS);

const mediaServer = config.makerBlossomServerUrl;
/** Marks the media that the user's setting holds back. */
export const IN_NOTE = "?in=note";
/** For pictures that load whatever the setting says. */
export const withoutMark = (url: string) => url.replace(IN_NOTE, "");
/** A wide landscape, one for each of some people. */
export const getLandscape = (name: string) => `${mediaServer}banners/${name}.jpg${IN_NOTE}`;
/** A square picture. */
export const getPortrait = (name: string) => `${mediaServer}avatars/${name}.jpg${IN_NOTE}`;
export const getEmojiTag = (name: string) => ["emoji", name, `${mediaServer}emoji/${name}.svg`];
/** The one film and the one sound that the practice network has. */
export const FILM = `${mediaServer}f28858216cf709bd9fe4f9d69b2f59c4bad961fca8129642d997a63b46d0936a.mp4${IN_NOTE}`;
export const BELLS = `${mediaServer}06848814ae536d3dcbc99346d4cd39f4aa21a92955c0c0159971830f2fae196c.wav${IN_NOTE}`;
/** Nobody answers there. */
export const MISSING = `${mediaServer}nothing.jpg${IN_NOTE}`;

export const describeMedia = (url: string, ...details: string[]) => ["imeta", `url ${url}`, ...details];

/** Asks for 2,100 sats. */
export const INVOICE =
  "lnbc21000n1p4tzwuqpp54w46h2at4w46h2at4w46h2at4w46h2at4w46h2at4w46h2at4w4ssp5hjrr0kshdk3d2zuntrd5zrlfhspj20z33f28plzdz2hnsegj9r6qdqa235hqgrxdaezqargv5sxket5w3kx2xqynsuq9qrsgqr03uey7cyqqdglxleadmnn9n093r0ef50vr5p6hl464lgefst4x5hf28tlgzxdn2se6nvrcpcfaa3032mgs7ga2w3dcw3fytf49cgnqpwh4jpu";
