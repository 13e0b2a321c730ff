import { parseJson, readTexts } from "../../services/settings/formats.ts";

/** Both parts of a mute list; only its owner can read the private one. */
export interface MuteTags {
  publicTags: string[][];
  privateTags: string[][];
}

/** What a change begins with. */
export interface StoredMuteTags extends MuteTags {
  /** The private part is encrypted in the old way. */
  isNip04: boolean;
}

/** Gives the new parts, or nothing when there is nothing to change. An unchanged part stays the same list. */
export type MuteChange = (tags: StoredMuteTags) => MuteTags | undefined;

/** Other clients add a relay or a name behind the key. */
const has = (tags: string[][], pubkey: string) =>
  tags.some(([name, value]) => name === "p" && value === pubkey);
const without = (tags: string[][], pubkey: string) =>
  has(tags, pubkey) ? tags.filter(([name, value]) => !(name === "p" && value === pubkey)) : tags;

export const addToPublic =
  (pubkey: string): MuteChange =>
  ({ publicTags, privateTags }) =>
    has(publicTags, pubkey) ? undefined : { publicTags: [...publicTags, ["p", pubkey]], privateTags };

export const addToPrivate =
  (pubkey: string): MuteChange =>
  ({ publicTags, privateTags }) =>
    has(privateTags, pubkey) ? undefined : { publicTags, privateTags: [...privateTags, ["p", pubkey]] };

export const removeFromBoth =
  (pubkey: string): MuteChange =>
  ({ publicTags, privateTags }) =>
    has([...publicTags, ...privateTags], pubkey)
      ? { publicTags: without(publicTags, pubkey), privateTags: without(privateTags, pubkey) }
      : undefined;

export const moveToPublic =
  (pubkey: string): MuteChange =>
  ({ publicTags, privateTags }) =>
    has(privateTags, pubkey)
      ? {
          publicTags: [...without(publicTags, pubkey), ["p", pubkey]],
          privateTags: without(privateTags, pubkey),
        }
      : undefined;

export const moveToPrivate =
  (pubkey: string): MuteChange =>
  ({ publicTags, privateTags }) =>
    has(publicTags, pubkey)
      ? {
          publicTags: without(publicTags, pubkey),
          privateTags: [...without(privateTags, pubkey), ["p", pubkey]],
        }
      : undefined;

/** Has the private part encrypted anew. */
export const renewEncryption: MuteChange = ({ publicTags, privateTags, isNip04 }) =>
  isNip04 && privateTags.length > 0 ? { publicTags, privateTags: [...privateTags] } : undefined;

/** The list of tags that a decrypted text holds, if it does. */
export function parseTags(text: string | undefined): string[][] | undefined {
  const value = text ? parseJson(text) : undefined;
  return Array.isArray(value) && value.every(readTexts) ? value : undefined;
}
