import type { Profile, ProfileRecord } from "../wire.ts";
import { buildCdnUrl, type CdnPrefix } from "./images.ts";

/** The handle that the network shows for an account whose handle is not valid. */
export const INVALID_HANDLE = "handle.invalid";
/** The handle that the network shows for a deleted account. */
export const MISSING_HANDLE = "missing.invalid";

/** What every kind of profile view has in common, chat profiles included. */
export interface NamedProfile {
  handle?: string;
  displayName?: string;
}

function blobUrl(prefix: CdnPrefix, did: string, blob: unknown): string | undefined {
  const { ref } = (blob ?? {}) as { ref?: { $link?: string } };
  return ref?.$link ? buildCdnUrl(prefix, did, ref.$link) : undefined;
}

/** A profile view from the account's own record, for the time when the app view can't give one. */
export function buildProfileFromRecord({
  did,
  handle,
  record,
}: {
  did: string;
  handle: string;
  record: { value?: Partial<ProfileRecord> } | null;
}): Profile {
  const value = record?.value;
  return {
    did,
    handle,
    displayName: value?.displayName,
    description: value?.description,
    pinnedPost: value?.pinnedPost,
    createdAt: value?.createdAt,
    avatar: blobUrl("avatar", did, value?.avatar),
    banner: blobUrl("banner", did, value?.banner),
    labels: [],
    isPartial: true,
  };
}

export function hasValidHandle(profile: NamedProfile): boolean {
  const { handle } = profile;
  return Boolean(handle) && handle !== INVALID_HANDLE && handle !== MISSING_HANDLE;
}

/** By which name an account of this device signs in again. Its stored handle may have ended or changed since. */
export function getSignInName(
  account: { did: string; handle: string | null },
  profile: { handle: string } | null | undefined,
): string {
  const { handle } = profile ?? account;
  return handle && hasValidHandle({ handle }) ? handle : account.did;
}

/** What is written where a handle stands. Many accounts share each placeholder, so none is anybody's address. */
export function formatHandle(profile: NamedProfile): string {
  if (hasValidHandle(profile)) return `@${profile.handle}`;
  return profile.handle === MISSING_HANDLE ? "Deleted account" : "Invalid handle";
}

/** Characters that could pass for a verification badge. */
const CHECK_MARKS = /[\u2705\u2713\u2714\u2611]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what has to go
const CONTROL_CHARACTERS = /[\u0000-\u001F\u007F-\u009F\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;
const SPACE_RUNS = /\s[\s\u200B]+/g;

function cleanDisplayName(name: string): string {
  return name.replace(CHECK_MARKS, "").replace(CONTROL_CHARACTERS, "").replace(SPACE_RUNS, " ").trim();
}

export function getDisplayName(profile: NamedProfile): string {
  if (profile.displayName) return cleanDisplayName(profile.displayName);
  if (profile.handle === MISSING_HANDLE) return "Deleted Account";
  if (profile.handle === INVALID_HANDLE) return "Invalid Handle";
  return profile.handle ?? "";
}

export function isSelfOrFollowing(
  profile: { did: string; viewer?: { following?: string | null } },
  userDid: string | null | undefined,
): boolean {
  return profile.did === userDid || Boolean(profile.viewer?.following);
}

export function isModerationList(list: { purpose?: string }): boolean {
  return list.purpose === "app.bsky.graph.defs#modlist";
}
