import type { NostrEvent } from "nostr-tools/core";
import { getLightningAddressFromProfile } from "../lightning/lightningAddress.ts";
import { readText } from "../util/readText.ts";
import { completeHttpUrl } from "../util/url.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "./emojis.ts";
import { formatPubkey, pubkeyToNpub } from "./userIds.ts";

/** A person as screens show them. */
export interface Profile {
  pubkey: string;
  npub: string;
  /** Never empty: without a name it is the short form of the public key. Never longer than a row can take. */
  username: string;
  /** The name that the person chose, if any, whole. */
  original_username?: string;
  banner?: string;
  avatar?: string;
  nip05?: string;
  about?: string;
  website?: string;
  lud06?: string;
  lud16?: string;
  lightningAddress?: string;
  /** Address for silent payments. */
  sp?: string;
  created_at?: number;
  emojis?: EmojiInfo[];
}

/** What is known of a person without a profile. */
export function createBareProfile(pubkey: string): Profile {
  return { pubkey, npub: pubkeyToNpub(pubkey) ?? "", username: formatPubkey(pubkey) };
}

/** Anybody's name stands in many rows, and each of its custom emoji is a picture there. */
const LONG_NAME = /^(.{100}).+/su;

/** Something that people see: no space, no sign that only says how others are written, no empty Braille cell. */
const VISIBLE = /[^\p{Z}\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** Fails for a name that is no text: whoever wrote such a profile may mean anything by the rest. */
function readChosenName(content: unknown): string | undefined {
  const profile: Record<string, unknown> = Object(content);
  const nameOfAddress = readText(profile, "nip05")?.split("@")[0];
  for (const name of [profile.display_name, profile.name, nameOfAddress]) {
    if (name === undefined || name === null) continue;
    if (typeof name !== "string") throw new TypeError("The name is not a text");
    if (VISIBLE.test(name)) return name.trim();
  }
  return undefined;
}

export function parseProfile(event: Pick<NostrEvent, "pubkey" | "content" | "created_at" | "tags">): Profile {
  const profile = createBareProfile(event.pubkey);
  let content: unknown;
  let chosenName: string | undefined;
  try {
    content = JSON.parse(event.content);
    chosenName = readChosenName(content);
  } catch (error) {
    console.error("Unreadable profile:", event.content, error);
    return profile;
  }
  const read = (member: string) => readText(content, member);
  const website = read("website");
  const lightning = { lud06: read("lud06"), lud16: read("lud16") };
  const emojis = getEmojiInfosFromEmojiTags(event.tags);
  return {
    ...profile,
    username: chosenName?.replace(LONG_NAME, "$1…") ?? profile.username,
    original_username: chosenName,
    banner: read("banner"),
    avatar: read("picture"),
    nip05: read("nip05"),
    about: read("about"),
    website: website && (completeHttpUrl(website) || undefined),
    ...lightning,
    lightningAddress: getLightningAddressFromProfile(lightning),
    sp: read("sp"),
    created_at: event.created_at,
    emojis: emojis.length > 0 ? emojis : undefined,
  };
}
