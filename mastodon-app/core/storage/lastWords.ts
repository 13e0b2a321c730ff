import { isRecord } from "../util/isRecord.ts";
import type { KeyValueStore } from "./databases.ts";
import { isPageLeft } from "./endWithPage.ts";
import { local } from "./keyValueStorage.ts";

/**
 * The same store, for what JSON can hold. Safari writes nothing into a database any more once a page is being left: what
 * was written last waits under the key `waiting`, and is in its place before anything else is done here.
 */
export function withLastWords(store: KeyValueStore, waiting: string): KeyValueStore {
  const readWaiting = () => local.getJSON(waiting, isRecord) ?? {};

  function keep(key: string, value: unknown): boolean {
    const text = JSON.stringify({ ...readWaiting(), [key]: value });
    local.set(waiting, text);
    return local.get(waiting) === text;
  }

  async function takeIn(): Promise<void> {
    const values = Object.entries(readWaiting());
    if (values.length === 0) return;
    await Promise.all(values.map(([key, value]) => store.set(key, value)));
    local.del(waiting);
  }

  const afterLastWords =
    <Wanted extends unknown[], Result>(method: (...wanted: Wanted) => Promise<Result>) =>
    async (...wanted: Wanted): Promise<Result> => {
      await takeIn();
      return method(...wanted);
    };
  const set = afterLastWords(store.set);
  const underWay = new Map<string, unknown>();
  addEventListener("pagehide", () => {
    for (const [key, value] of underWay) keep(key, value);
  });
  return {
    set: async (key, value) => {
      if (isPageLeft() && keep(key, value)) return;
      underWay.set(key, value);
      await set(key, value).finally(() => {
        if (underWay.get(key) === value) underWay.delete(key);
      });
    },
    get: afterLastWords(store.get),
    getMany: afterLastWords(store.getMany),
    del: afterLastWords(store.del),
    delMany: afterLastWords(store.delMany),
    clear: afterLastWords(store.clear),
    keys: afterLastWords(store.keys),
  };
}
