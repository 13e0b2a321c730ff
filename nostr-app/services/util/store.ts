/** A value that others can follow, with `useSyncExternalStore` for instance. */
export interface Store<T> {
  /** The same object until something in it changes. */
  get: () => T;
  set: (change: Partial<T>) => void;
  /** Returns what ends the listening. */
  listen: (listener: () => void) => () => void;
}

export function createStore<T extends object>(first: T): Store<T> {
  const listeners = new Set<() => void>();
  let value = first;
  return {
    get: () => value,
    set: (change) => {
      value = { ...value, ...change };
      for (const listener of listeners) listener();
    },
    listen: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
