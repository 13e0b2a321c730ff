import { ref } from "valtio";

/**
 * Things by their key, each as it was put in. A change replaces a whole entry, and only its own readers hear of it.
 */
export type Entries<Entry> = { [key: string]: Entry | undefined };

type Listener = () => void;

const listenersOf = new WeakMap<object, Map<string, Set<Listener>>>();

/**
 * Makes a map for `states`. It holds thousands of posts, so they stay plain objects: making them reactive through and
 * through would take ten times their memory, and every write the time to look through all of them.
 */
export function createEntries<Entry>(): Entries<Entry> {
  const listeners = new Map<string, Set<Listener>>();
  const tell = (key: string) => {
    for (const listener of [...(listeners.get(key) ?? [])]) listener();
  };
  const entries = new Proxy<Entries<Entry>>(Object.create(null), {
    set(target, key, entry) {
      if (typeof key === "symbol" || Object.is(target[key], entry)) return true;
      target[key] = entry;
      tell(key);
      return true;
    },
    deleteProperty(target, key) {
      if (typeof key === "symbol" || !(key in target)) return true;
      delete target[key];
      tell(key);
      return true;
    },
  });
  listenersOf.set(entries, listeners);
  return ref(entries);
}

/** Calls the listener after each change of one entry. Gives a function that ends it. */
export function subscribeEntry(entries: Entries<unknown>, key: string, listener: Listener): () => void {
  const listeners = listenersOf.get(entries);
  const ofKey = listeners?.get(key) ?? new Set();
  listeners?.set(key, ofKey.add(listener));
  return () => {
    ofKey.delete(listener);
    if (ofKey.size === 0 && listeners?.get(key) === ofKey) listeners.delete(key);
  };
}

export function clearEntries(entries: Entries<unknown>): void {
  for (const key of Object.keys(entries)) delete entries[key];
}
