import { withTimeout } from "../waiting/waiting.ts";
import { transact } from "./transact.ts";

const OPENING_PATIENCE_MS = 5000;
/** Films take their time. */
const REQUEST_PATIENCE_MS = 30_000;
/** One that could not be opened is tried again by who needs it later. */
const REOPEN_AFTER_MS = 10_000;

/** A small key-value store: one database with one object store. */
export class KVIndexedDB {
  readonly #databaseName: string;
  readonly #storeName: string;
  #opening: Promise<IDBDatabase> | null = null;

  constructor(databaseName: string, storeName: string) {
    this.#databaseName = databaseName;
    this.#storeName = storeName;
  }

  async get<Value = unknown>(key: IDBValidKey): Promise<Value | undefined> {
    return this.#read((store) => store.get(key) as IDBRequest<Value | undefined>);
  }

  async has(key: IDBValidKey): Promise<boolean> {
    return (await this.#read((store) => store.getKey(key))) !== undefined;
  }

  /** Completes once the value is really stored. */
  put(key: IDBValidKey, value: unknown): Promise<IDBValidKey> {
    return this.#write((store) => store.put(value, key));
  }

  async delete(key: IDBValidKey | IDBKeyRange): Promise<void> {
    await this.#write((store) => store.delete(key));
  }

  #open(): Promise<IDBDatabase> {
    if (this.#opening) return this.#opening;
    const opening = withTimeout(() => this.#request(), OPENING_PATIENCE_MS);
    this.#opening = opening;
    opening.catch(() => setTimeout(() => this.#forget(opening), REOPEN_AFTER_MS));
    return opening;
  }

  #forget(opening: Promise<IDBDatabase>): void {
    if (this.#opening === opening) this.#opening = null;
  }

  #request(): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(this.#databaseName, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(this.#storeName);
      request.onsuccess = () => {
        // Some platforms close it behind the page's back, as on phones after a while in the background.
        request.result.onclose = () => {
          this.#opening = null;
        };
        resolve(request.result);
      };
      request.onerror = () => reject(request.error);
    });
  }

  /** The time limit holds for each try: a page may have been left for an hour in between. */
  #transact<Result>(
    mode: IDBTransactionMode,
    work: (transaction: IDBTransaction) => Promise<Result>,
  ): Promise<Result> {
    const begin = async () => (await this.#open()).transaction(this.#storeName, mode);
    return transact(begin, (transaction) => withTimeout(() => work(transaction), REQUEST_PATIENCE_MS));
  }

  #read<Result>(run: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
    const readStore = (transaction: IDBTransaction) =>
      new Promise<Result>((resolve, reject) => {
        const request = run(transaction.objectStore(this.#storeName));
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    return this.#transact("readonly", readStore);
  }

  /** A full disk aborts the commit after the request has succeeded, so only the transaction's end counts. */
  #write<Result>(run: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
    const writeStore = (transaction: IDBTransaction) =>
      new Promise<Result>((resolve, reject) => {
        const request = run(transaction.objectStore(this.#storeName));
        const fail = () => reject(transaction.error ?? request.error);
        transaction.oncomplete = () => resolve(request.result);
        transaction.onabort = fail;
        transaction.onerror = fail;
      });
    return this.#transact("readwrite", writeStore);
  }
}
