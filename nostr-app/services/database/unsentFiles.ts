import { answerTo } from "../util/answerTo.ts";
import { goOnAfterLeaving } from "../util/leftPage.ts";
import { openDatabase, transact } from "../util/transact.ts";

const FILES = "files";
const MAX_AGE_MS = 28 * 24 * 60 * 60_000;

/** A file where only bytes can be stored: in Safari's private windows. */
interface FileBytes {
  bytes: ArrayBuffer;
  name: string;
  type: string;
}

/** One for each page, in a database of its own: clients of an earlier version may be open in other tabs. */
let opening: Promise<IDBDatabase> | undefined;

function open(): Promise<IDBDatabase> {
  if (opening) return opening;
  const forget = () => {
    opening = undefined;
  };
  opening = openDatabase("corvane-unsent-files", 1, async ({ db }) => void db.createObjectStore(FILES));
  opening.then((database) => {
    database.onclose = forget;
  }, forget);
  return opening;
}

const use = <T>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => Promise<T>): Promise<T> =>
  transact(
    async () => (await open()).transaction(FILES, mode),
    (transaction) => work(transaction.objectStore(FILES)),
  );

const drop = (from: string, to: string) =>
  use("readwrite", (store) => answerTo(store.delete(IDBKeyRange.bound(from, to))));

/** Whatever named those is gone. */
const dropOld = (writer: string) => drop(`${writer} `, `${writer} ${Date.now() - MAX_AGE_MS}`);

/**
 * Files of what isn't sent yet. They outlive the page, which phones put away when they need the memory. What names them
 * lies in the tab.
 */
export const unsentFiles = {
  /** Whoever signs out leaves none behind, so each id begins with its writer's key. */
  createId: (writer: string): string =>
    `${writer} ${Date.now()} ${crypto.getRandomValues(new Uint32Array(2))}`,

  async put(id: string, file: File): Promise<void> {
    const [writer = ""] = id.split(" ");
    await dropOld(writer);
    const store = (stored: File | FileBytes) => use("readwrite", (files) => answerTo(files.put(stored, id)));
    await goOnAfterLeaving(() =>
      store(file).catch(async () => {
        await store({ bytes: await file.arrayBuffer(), name: file.name, type: file.type });
      }),
    );
  },

  async get(id: string): Promise<File | undefined> {
    const stored: File | FileBytes | undefined = await use("readonly", (files) => answerTo(files.get(id)));
    if (!stored || stored instanceof File) return stored;
    return new File([stored.bytes], stored.name, { type: stored.type });
  },

  delete: (id: string) => drop(id, id),
  deleteOf: (writer: string) => drop(`${writer} `, `${writer}!`),

  /** Also of those who never attach another file. */
  async deleteOld(): Promise<void> {
    const ids = await use("readonly", (store) => answerTo(store.getAllKeys()));
    await Promise.all(Array.from(new Set(ids.map((id) => String(id).split(" ", 1).join())), dropOld));
  },
};
