import { isRecord } from "../util/isRecord.ts";
import { isPageLeft } from "../util/leftPage.ts";
import type { KeyValueStore } from "./databases.ts";
import { local } from "./keyValueStorage.ts";

const getTime = (value: unknown) => (isRecord(value) && Number(value.updatedAt)) || 0;

/**
 * The same store, for what JSON can hold. Each change stands in local storage under the key `waiting` until the database has
 * it: a slow one may not when the page ends, and Safari's takes nothing more once a page is being left.
 */
export function withLastWords(store: KeyValueStore, waiting: string): KeyValueStore {
  const readWaiting = () => local.getJSON(waiting, isRecord) ?? {};

  function writeWaiting(values: Record<string, unknown>): boolean {
    const text = JSON.stringify(values);
    if (text === "{}") local.del(waiting);
    else local.set(waiting, text);
    return (local.get(waiting) ?? "{}") === text;
  }

  /** @param value is null for what is deleted. */
  async function change(key: string, value: unknown): Promise<void> {
    const isKept = writeWaiting({ ...readWaiting(), [key]: value });
    if (isKept && isPageLeft()) return;
    // Not once another page, or a later change, has gone on from here.
    const isLatest = () => !isKept || JSON.stringify(readWaiting()[key]) === JSON.stringify(value);
    await (value === null ? store.del(key, isLatest) : store.set(key, value, isLatest));
    if (isPageLeft() || !isLatest()) return;
    const { [key]: _, ...others } = readWaiting();
    writeWaiting(others);
  }

  /** A browser that ends hard may bring back older words than the database has. */
  function choose(kept: unknown, stored: unknown): unknown {
    if (kept === null) return undefined;
    return kept === undefined || getTime(stored) > getTime(kept) ? stored : kept;
  }

  async function getMany(keys: string[]): Promise<unknown[]> {
    // First, or it would miss what reaches the database meanwhile.
    const kept = readWaiting();
    const stored = await store.getMany(keys);
    return keys.map((key, place) => choose(kept[key], stored[place]));
  }

  return {
    set: change,
    del: (key) => change(key, null),
    delMany: async (keys) => void (await Promise.all(keys.map((key) => change(key, null)))),
    get: async (key) => (await getMany([key]))[0],
    getMany,
    async keys() {
      const kept = readWaiting();
      const stored = await store.keys();
      return [...new Set([...stored, ...Object.keys(kept)])].filter((key) => kept[key] !== null);
    },
    async clear() {
      local.del(waiting);
      await store.clear();
    },
  };
}
