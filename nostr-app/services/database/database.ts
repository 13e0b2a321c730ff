import { DATABASE_UNAVAILABLE } from "../util/getErrorMessages.ts";
import { openDatabase, transact } from "../util/transact.ts";
import { TimeLimitError, withTimeLimit } from "../util/withTimeLimit.ts";
import type { StoreName } from "./stores.ts";

function completionOf(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error("transaction aborted"));
  });
}

/** Walks from record to record for as long as `visit` answers true. */
export function walk(
  request: IDBRequest<IDBCursorWithValue | null>,
  visit: (cursor: IDBCursorWithValue) => boolean,
): Promise<void> {
  return new Promise((resolve, reject) => {
    request.onerror = () => reject(request.error);
    request.onsuccess = () => {
      const cursor = request.result;
      if (!cursor || !visit(cursor)) resolve();
      else cursor.continue();
    };
  });
}

export interface DatabaseOptions {
  name: string;
  version: number;
  /** Gives what to do once the upgrade has lasted. May await requests of its own transaction only. */
  upgrade: (transaction: IDBTransaction, oldVersion: number) => Promise<(() => void) | undefined>;
  /** Milliseconds that operations wait for the database to open. */
  openTimeLimit: number;
}

/** A database that makes room for newer versions of the client, and that nobody waits for too long. */
export class Database {
  readonly #options: DatabaseOptions;
  #opening: Promise<IDBDatabase> | undefined;
  #openedBefore = 0;

  constructor(options: DatabaseOptions) {
    this.#options = options;
  }

  async init(): Promise<void> {
    await this.#open();
  }

  /**
   * `work` may await requests to this store only: the transaction ends when it has none left. It runs once more when the
   * page was left meanwhile.
   */
  async read<T>(storeName: StoreName, work: (store: IDBObjectStore) => Promise<T>): Promise<T> {
    const begin = async () => (await this.#whenOpen()).transaction(storeName);
    return transact(begin, (transaction) => work(transaction.objectStore(storeName)));
  }

  /** The same for a change. Resolves once it has been made for good. */
  async write<T>(storeName: StoreName, work: (store: IDBObjectStore) => Promise<T>): Promise<T> {
    const begin = async () => (await this.#whenOpen()).transaction(storeName, "readwrite");
    return transact(begin, async (transaction) => {
      const completion = completionOf(transaction);
      const [result] = await Promise.all([
        work(transaction.objectStore(storeName)).then((value) => {
          transaction.commit();
          return value;
        }),
        completion,
      ]);
      return result;
    });
  }

  /** Puts one record. It stays also when the page ends right after the call. */
  async put(storeName: StoreName, record: object): Promise<void> {
    const transaction = (await this.#whenOpen()).transaction(storeName, "readwrite");
    const completion = completionOf(transaction);
    transaction.objectStore(storeName).put(record);
    transaction.commit();
    await completion;
  }

  async #whenOpen(): Promise<IDBDatabase> {
    const opening = this.#open();
    const waitMs = Math.max(this.#openedBefore - performance.now(), 0);
    return withTimeLimit(opening, waitMs).catch((error: unknown) => {
      throw error instanceof TimeLimitError ? new Error(DATABASE_UNAVAILABLE) : error;
    });
  }

  #open(): Promise<IDBDatabase> {
    if (!this.#opening) {
      this.#openedBefore = performance.now() + this.#options.openTimeLimit;
      const opening = this.#openAnew();
      this.#opening = opening;
      // Whoever uses the database hears of it. The next one tries again: some browsers fail now and then.
      opening.catch(() => {
        if (this.#opening === opening) this.#opening = undefined;
      });
    }
    return this.#opening;
  }

  async #openAnew(): Promise<IDBDatabase> {
    const { name, version, upgrade } = this.#options;
    let whenUpgraded: (() => void) | undefined;
    const database = await openDatabase(name, version, async (transaction, oldVersion) => {
      whenUpgraded = await upgrade(transaction, oldVersion);
    });
    whenUpgraded?.();
    const forget = () => {
      this.#opening = undefined;
    };
    database.onversionchange = () => {
      database.close();
      forget();
    };
    // The browser may end the connection by itself, on a phone in the background for instance.
    database.onclose = forget;
    return database;
  }
}
