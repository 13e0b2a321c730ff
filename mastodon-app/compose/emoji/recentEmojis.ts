import { store } from "../../core/storage/store.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import type { CustomEmoji } from "./customEmojis.ts";

const KEY = "recentlyUsedCustomEmojis";
const MOST = 10;

const isEmoji = (value: unknown): value is CustomEmoji =>
  isRecord(value) && typeof value.shortcode === "string" && typeof value.url === "string";

const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/** What this account has put into its posts lately, the newest first. */
export const getRecentEmojis = (): CustomEmoji[] => (store.account.get(KEY, isList) ?? []).filter(isEmoji);

/** @param offered what the server has to choose from now */
export function noteRecentEmoji(chosen: CustomEmoji, offered: readonly CustomEmoji[]): void {
  const codes = new Set(offered.map(({ shortcode }) => shortcode));
  const others = getRecentEmojis().filter(
    ({ shortcode }) => shortcode !== chosen.shortcode && codes.has(shortcode),
  );
  store.account.set(KEY, [chosen, ...others].slice(0, MOST));
}
