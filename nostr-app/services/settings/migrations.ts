/*
 * Rewrites what the device store holds into the form that the settings expect.
 * `migrateStoredSettings` runs four steps one after another on the same `DeviceStore` and removes
 * the retired keys at the end. Show kinds and notification tabs have a version number stored
 * beside them, which decides what is still added; relay sets and policies go by the stored value
 * itself. Each step recognises what it has done already, so the whole can run again at the next
 * start.
 */
import { AdditionalKind } from "../constants/kinds.ts";
import { NsfwDisplayPolicy, ProfilePictureAutoLoadPolicy } from "../constants/policies.ts";
import { StorageKey } from "../constants/storageKeys.ts";
import { randomString } from "../util/randomString.ts";
import type { DeviceStore } from "./deviceStore.ts";
import { isObject, listOf, oneOf, parseJson, readAsNumber, readAsText } from "./formats.ts";
import { NOTIFICATION_TABS_VERSION, readNotificationTabs } from "./tabFormats.ts";

/**
 * Goes up together with a new `version < n` step in `migrateShowKinds`. With the old number left
 * here, that step would run at each start and bring back kinds that the user has taken out.
 */
const SHOW_KINDS_VERSION = 4;
/** Short videos had this kind once. */
const FORMER_SHORT_VIDEO_KIND = 24236;

const REMOVED_KEYS = [
  StorageKey.PINNED_PUBKEYS,
  StorageKey.ACCOUNT_PROFILE_EVENT_MAP,
  StorageKey.ACCOUNT_FOLLOW_LIST_EVENT_MAP,
  StorageKey.ACCOUNT_RELAY_LIST_EVENT_MAP,
  StorageKey.ACCOUNT_MUTE_LIST_EVENT_MAP,
  StorageKey.ACCOUNT_MUTE_DECRYPTED_TAGS_MAP,
  StorageKey.ACTIVE_RELAY_SET_ID,
  StorageKey.FEED_TYPE,
  StorageKey.ENABLE_LIVE_FEED,
  StorageKey.CLIENT_KEY_PRIVKEY_MAP,
];

/** Adds the kinds that came later to a list of an earlier version. */
export function migrateShowKinds(stored: number[], version: number): number[] {
  // The steps run in ascending order on one set, as a later one builds on an earlier one: from
  // version 0, [1, 6] gains both video kinds, therefore also both addressable ones, and last 16,
  // because 6 is there. From version 3 it just becomes [1, 6, 16].
  const kinds = new Set(stored);
  const add = (...added: number[]) => added.forEach((kind) => void kinds.add(kind));
  if (version < 1) add(AdditionalKind.VIDEO, AdditionalKind.SHORT_VIDEO);
  if (version < 2 && kinds.has(AdditionalKind.VIDEO)) {
    add(AdditionalKind.ADDRESSABLE_NORMAL_VIDEO, AdditionalKind.ADDRESSABLE_SHORT_VIDEO);
  }
  // `delete` returns true only when the kind was in the set, so nobody gets the replacement
  // without having had the old kind.
  if (version < 3 && kinds.delete(FORMER_SHORT_VIDEO_KIND)) add(AdditionalKind.ADDRESSABLE_SHORT_VIDEO);
  // Reposts of notes and of everything else.
  if (version < 4 && kinds.has(6)) add(16);
  return [...kinds];
}

function readVersion(device: DeviceStore, key: StorageKey): number {
  // A missing or unreadable number gives NaN and so 0, which makes every step apply.
  return Number.parseInt(device.read(key) ?? "", 10) || 0;
}

function migrateKinds(device: DeviceStore, defaultKinds: readonly number[]): void {
  const stored = listOf(readAsNumber)(parseJson(device.read(StorageKey.SHOW_KINDS)));
  const kinds = stored
    ? migrateShowKinds(stored, readVersion(device, StorageKey.SHOW_KINDS_VERSION))
    : defaultKinds;
  device.write(StorageKey.SHOW_KINDS, JSON.stringify(kinds));
  device.write(StorageKey.SHOW_KINDS_VERSION, String(SHOW_KINDS_VERSION));
}

function migrateNotificationTabs(device: DeviceStore): void {
  const version = readVersion(device, StorageKey.NOTIFICATION_TABS_VERSION);
  const tabs = readNotificationTabs(parseJson(device.read(StorageKey.NOTIFICATION_TABS)), version);
  // Written back, or the filters added now would be missing at the next start.
  if (tabs && version < NOTIFICATION_TABS_VERSION) {
    device.write(StorageKey.NOTIFICATION_TABS, JSON.stringify(tabs));
  }
  device.write(StorageKey.NOTIFICATION_TABS_VERSION, String(NOTIFICATION_TABS_VERSION));
}

/** Relay groups of earlier versions become relay sets, once. */
function migrateRelayGroups(device: DeviceStore): void {
  if (device.read(StorageKey.RELAY_SETS) !== null) return;
  const sets = listOf((group) => {
    if (!isObject(group) || typeof group.groupName !== "string") return undefined;
    return {
      id: randomString(),
      name: group.groupName,
      relayUrls: listOf(readAsText)(group.relayUrls) ?? [],
    };
  })(parseJson(device.read("relayGroups")));
  // An empty list is written too: the key is then no longer null, and the next start returns at
  // the top instead of making sets with new random ids again.
  device.write(StorageKey.RELAY_SETS, JSON.stringify(sets ?? []));
}

function migratePolicies(device: DeviceStore): void {
  // The old switch counts only while no known policy is stored, so a later choice isn't
  // overwritten.
  if (!oneOf(NsfwDisplayPolicy).read(device.read(StorageKey.NSFW_DISPLAY_POLICY) ?? "")) {
    const isShown = device.read(StorageKey.DEFAULT_SHOW_NSFW) === "true";
    device.write(
      StorageKey.NSFW_DISPLAY_POLICY,
      isShown ? NsfwDisplayPolicy.SHOW : NsfwDisplayPolicy.HIDE_CONTENT,
    );
  }
  if (device.read(StorageKey.PROFILE_PICTURE_AUTO_LOAD_POLICY) === "wifi-only") {
    device.write(StorageKey.PROFILE_PICTURE_AUTO_LOAD_POLICY, ProfilePictureAutoLoadPolicy.NEVER);
  }
}

/** Brings what earlier versions have stored into today's form, before any setting is read. */
export function migrateStoredSettings(device: DeviceStore, defaultKinds: readonly number[]): void {
  migrateNotificationTabs(device);
  migrateRelayGroups(device);
  migratePolicies(device);
  migrateKinds(device, defaultKinds);
  for (const key of REMOVED_KEYS) device.remove(key);
}
