import type { SlotContext } from "../../ui/drawing/collaborators.ts";
import { isRecord } from "../readers.ts";

/** The context fields on which a slot's content depends; null when it may depend on all of them. */
export type CacheKey = readonly string[] | null;
/** Names contexts by some of their fields. */
export type SlotMatcher = Readonly<Record<string, string>>;

/** The same text for the same fields, in whatever order they stand. */
export function serializeFields(context: SlotContext): string {
  return JSON.stringify(Object.entries(context).sort(([a], [b]) => (a < b ? -1 : 1)));
}
export function deserializeFields(text: string): SlotContext {
  return Object.fromEntries(JSON.parse(text));
}

export function projectContext(context: SlotContext, cacheKey: readonly string[]): SlotContext {
  return Object.fromEntries(
    cacheKey.flatMap((field) => (Object.hasOwn(context, field) ? [[field, context[field] ?? ""]] : [])),
  );
}

export function matchesKeys(context: SlotContext, matchers: readonly SlotMatcher[]): boolean {
  return matchers.some((matcher) =>
    Object.entries(matcher).every(
      ([field, value]) => Object.hasOwn(context, field) && context[field] === value,
    ),
  );
}

export const createSlotId = (pluginId: string, slotName: string): string =>
  JSON.stringify([pluginId, slotName]);

/** What is wrong with the keys that a plugin gave, or null. */
function findFault(keys: unknown, cacheKey: CacheKey): string | null {
  if (!Array.isArray(keys)) return "keys must be an array of objects";
  if (keys.length === 0) return "keys must not be empty";
  for (const matcher of keys) {
    if (!isRecord(matcher)) return "each key must be an object";
    const fields = Object.keys(matcher);
    if (fields.length === 0) return "empty matchers are not allowed; omit keys to match all";
    if (Object.values(matcher).some((value) => typeof value !== "string"))
      return "matcher values must be strings";
    if (!cacheKey) continue;
    if (cacheKey.length === 0)
      return "this slot declares an empty cacheKey, so its content depends on no context; omit keys to refresh it";
    const undeclared = fields.filter((field) => !cacheKey.includes(field));
    if (undeclared.length > 0)
      return `this slot declares cacheKey (${cacheKey.join(", ")}), so keys can't match on ${undeclared.join(", ")}`;
  }
  return null;
}

/** The matchers of a refresh, null for everything; fails with a text for the plugin's author. */
export function validateRefreshKeys(
  keys: unknown,
  { pluginId, name, cacheKey }: { pluginId: string; name: string; cacheKey: CacheKey },
): SlotMatcher[] | null {
  if (keys === null || keys === undefined) return null;
  const fault = findFault(keys, cacheKey);
  if (fault)
    throw new Error(`Plugin "${pluginId}" called refreshSlot("${name}") with invalid keys: ${fault}`);
  return keys as SlotMatcher[];
}
