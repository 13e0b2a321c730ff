import {
  EMOJI_SKIN_TONE_STORAGE_KEY,
  type EmojiInfo,
  getEmojiKey,
  MAX_RECENT_EMOJIS,
  RECENT_EMOJIS_STORAGE_KEY,
} from "../events/emojis.ts";
import { createDeviceStore, type DeviceStore } from "../settings/deviceStore.ts";
import { isObject, parseJson } from "../settings/formats.ts";
import { readText } from "../util/readText.ts";

interface RecentEmojiEntry {
  key: string;
  /** How often it was used. */
  count: number;
  /** Milliseconds. */
  lastUsedAt: number;
  entry: string | EmojiInfo;
}

const MAX_SKIN_TONE = 5;

function readEmoji(value: unknown): string | EmojiInfo | undefined {
  if (typeof value === "string") return value || undefined;
  const [shortcode, url, setAddress] = ["shortcode", "url", "setAddress"].map((name) =>
    readText(value, name),
  );
  return shortcode && url ? { shortcode, url, ...(setAddress && { setAddress }) } : undefined;
}

function readEntry(value: unknown): RecentEmojiEntry[] {
  if (!isObject(value)) return [];
  const { key, count, lastUsedAt } = value;
  const entry = readEmoji(value.entry);
  if (typeof key !== "string" || typeof count !== "number" || typeof lastUsedAt !== "number" || !entry)
    return [];
  return [{ key, count, lastUsedAt, entry }];
}

const sortMostUsedFirst = (entries: RecentEmojiEntry[]) =>
  entries.toSorted((a, b) => b.count - a.count || b.lastUsedAt - a.lastUsedAt);

/** How often and how lately each emoji was used on this device, and the skin tone chosen for them. */
export function createRecentEmojiStore(device: Pick<DeviceStore, "read" | "write">) {
  const listeners = new Set<() => void>();

  /** Read each time: other tabs count too. */
  function getEntries(): RecentEmojiEntry[] {
    const stored = parseJson(device.read(RECENT_EMOJIS_STORAGE_KEY));
    return Array.isArray(stored) ? stored.flatMap(readEntry).slice(0, MAX_RECENT_EMOJIS) : [];
  }

  const keep = (changed: RecentEmojiEntry[]): void =>
    device.write(RECENT_EMOJIS_STORAGE_KEY, JSON.stringify(changed));

  return {
    /** Those used most come first, then those used last. */
    getRecent: (): (string | EmojiInfo)[] => sortMostUsedFirst(getEntries()).map(({ entry }) => entry),

    /** Counts one use. */
    add(emoji: string | EmojiInfo): void {
      const key = getEmojiKey(emoji);
      const entries = getEntries();
      const count = (entries.find((entry) => entry.key === key)?.count ?? 0) + 1;
      const others = entries.filter((entry) => entry.key !== key);
      const changed = [...others, { key, count, lastUsedAt: Date.now(), entry: emoji }];
      keep(
        changed.length > MAX_RECENT_EMOJIS ? sortMostUsedFirst(changed).slice(0, MAX_RECENT_EMOJIS) : changed,
      );
    },

    /** Forgets the custom emoji with this picture. */
    markBroken(url: string): void {
      const entries = getEntries();
      const working = entries.filter(({ entry }) => typeof entry === "string" || entry.url !== url);
      if (!url || working.length === entries.length) return;
      keep(working);
      for (const listener of listeners) listener();
    },

    /** From 0, which is none, to 5. */
    getSkinTone(): number {
      const tone = Number.parseInt(device.read(EMOJI_SKIN_TONE_STORAGE_KEY) ?? "", 10);
      return tone >= 0 && tone <= MAX_SKIN_TONE ? tone : 0;
    },
    setSkinTone: (tone: number): void => device.write(EMOJI_SKIN_TONE_STORAGE_KEY, String(tone)),

    /** Calls the listener when emoji are forgotten; returns what ends that. */
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

export const recentEmojiStore = createRecentEmojiStore(createDeviceStore());
