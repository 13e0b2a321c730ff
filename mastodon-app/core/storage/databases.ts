import { clear, createStore, delMany, get, getMany, keys, promisifyRequest, type UseStore } from "idb-keyval";
import { toPlain } from "../util/toPlain.ts";
import { endWithPage } from "./endWithPage.ts";
import { withLastWords } from "./lastWords.ts";

/** A silent database must not keep anybody waiting. */
const TIMEOUT_MS = 10_000;

/**
 * Values by text keys. Everything rejects when the database refuses or doesn't answer; what is written is there for
 * good.
 */
export interface KeyValueStore {
  /** @param isStillWanted is asked before what was cut off as the page was left is written once more, after Back. */
  set(key: string, value: unknown, isStillWanted?: () => boolean): Promise<void>;
  get(key: string): Promise<unknown>;
  /** One value for each key, in their order; undefined where there is none. */
  getMany(keys: string[]): Promise<unknown[]>;
  del(key: string, isStillWanted?: () => boolean): Promise<void>;
  delMany(keys: string[]): Promise<void>;
  clear(): Promise<void>;
  keys(): Promise<string[]>;
}

export function createKeyValueStore(databaseName: string, storeName: string): KeyValueStore {
  const store = endWithPage(createStore(databaseName, storeName));
  const use = <Result>(work: (store: UseStore) => Promise<Result>) => answerInTime(work(store));
  return {
    // The database takes no reactive objects.
    set: async (key, value, isStillWanted) => {
      const copy = toPlain(value);
      await use((store) => write(store, (objects) => objects.put(copy, key), isStillWanted));
    },
    get: (key) => use((store) => get(key, store)),
    getMany: (keys) => use((store) => getMany(keys, store)),
    del: (key, isStillWanted) =>
      use((store) => write(store, (objects) => objects.delete(key), isStillWanted)),
    delMany: (keys) => use((store) => delMany(keys, store)),
    clear: () => use((store) => clear(store)),
    keys: async () => (await use((store) => keys(store))).map(String),
  };
}

function write(
  store: UseStore,
  change: (objects: IDBObjectStore) => void,
  isStillWanted = () => true,
): Promise<void> {
  let isAgain = false;
  return store("readwrite", (objects) => {
    if (!isAgain || isStillWanted()) change(objects);
    isAgain = true;
    const { transaction } = objects;
    // What changes while the page ends is kept only when it doesn't wait for more.
    transaction.commit?.();
    return promisifyRequest(transaction);
  });
}

function answerInTime<Result>(answer: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timeout = setTimeout(() => reject(new Error("The database doesn't answer")), TIMEOUT_MS);
    answer.then(resolve, reject).finally(() => clearTimeout(timeout));
  });
}

/** What is too large for `store`. The keys begin with the key of their account. */
export const db = {
  drafts: withLastWords(createKeyValueStore("drafts-db", "drafts-store"), "lastDrafts"),
  draftFiles: createKeyValueStore("draft-files-db", "draft-files-store"),
  catchup: createKeyValueStore("catchup-db", "catchup-store"),
  yearInPosts: createKeyValueStore("year-in-posts-db", "year-in-posts-store"),
};
