import { parseJson, readTexts } from "../../services/settings/formats.ts";

/** Both parts of a list of people; only its owner can read the private one. */
export interface ListParts {
  publicTags: string[][];
  privateTags: string[][];
}

/** What a change begins with. */
export interface StoredListParts extends ListParts {
  /** The private part is encrypted in the old way. */
  isNip04: boolean;
}

/** Gives the new parts, or nothing when there is nothing to change. An unchanged part stays the same list. */
export type ListChange = (tags: StoredListParts) => ListParts | undefined;

/** Other clients add a relay or a name behind the key. */
const has = (tags: string[][], pubkey: string) =>
  tags.some(([name, value]) => name === "p" && value === pubkey);
const without = (tags: string[][], pubkey: string) =>
  has(tags, pubkey) ? tags.filter(([name, value]) => !(name === "p" && value === pubkey)) : tags;

export const addToPublic =
  (pubkey: string): ListChange =>
  ({ publicTags, privateTags }) =>
    has(publicTags, pubkey) ? undefined : { publicTags: [...publicTags, ["p", pubkey]], privateTags };

/** For lists in which one place is enough. */
export const addUnlessListed =
  (pubkey: string): ListChange =>
  (parts) =>
    has(parts.privateTags, pubkey) ? undefined : addToPublic(pubkey)(parts);

export const addToPrivate =
  (pubkey: string): ListChange =>
  ({ publicTags, privateTags }) =>
    has(privateTags, pubkey) ? undefined : { publicTags, privateTags: [...privateTags, ["p", pubkey]] };

export const removeFromBoth =
  (pubkey: string): ListChange =>
  ({ publicTags, privateTags }) =>
    has([...publicTags, ...privateTags], pubkey)
      ? { publicTags: without(publicTags, pubkey), privateTags: without(privateTags, pubkey) }
      : undefined;

export const moveToPublic =
  (pubkey: string): ListChange =>
  ({ publicTags, privateTags }) =>
    has(privateTags, pubkey)
      ? {
          publicTags: [...without(publicTags, pubkey), ["p", pubkey]],
          privateTags: without(privateTags, pubkey),
        }
      : undefined;

export const moveToPrivate =
  (pubkey: string): ListChange =>
  ({ publicTags, privateTags }) =>
    has(publicTags, pubkey)
      ? {
          publicTags: without(publicTags, pubkey),
          privateTags: [...without(privateTags, pubkey), ["p", pubkey]],
        }
      : undefined;

/** Has the private part encrypted anew. */
export const renewEncryption: ListChange = ({ publicTags, privateTags, isNip04 }) =>
  isNip04 && privateTags.length > 0 ? { publicTags, privateTags: [...privateTags] } : undefined;

/** The list of tags that a decrypted text holds, if it does. */
export function parseTags(text: string | undefined): string[][] | undefined {
  const value = text ? parseJson(text) : undefined;
  return Array.isArray(value) && value.every(readTexts) ? value : undefined;
}
