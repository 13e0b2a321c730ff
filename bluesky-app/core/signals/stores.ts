import { EventEmitter } from "../eventEmitter.ts";
import { State, untrack } from "./cells.ts";
import { effect } from "./effect.ts";

interface Named {
  __debugName: string;
}

function isNamed(value: unknown): value is Named {
  return typeof value === "object" && value !== null && "__debugName" in value;
}

/** An emitter whose reactive members begin with `$`; assigning one names it after the store, for debug output. */
export class ReactiveStore<Events extends object = Record<string, unknown>> extends EventEmitter<Events> {
  constructor(storeId = "ReactiveStore") {
    super();
    // biome-ignore lint/correctness/noConstructorReturn: the proxy is what sees the members being assigned
    return new Proxy(this, {
      defineProperty(target, key, descriptor) {
        nameMember(storeId, key, descriptor.value);
        return Reflect.defineProperty(target, key, descriptor);
      },
    });
  }
}

function nameMember(owner: string, key: string | symbol, value: unknown): void {
  if (typeof key === "string" && key.startsWith("$") && isNamed(value)) value.__debugName = `${owner}.${key}`;
}

type StoredFields = Record<string, unknown>;

function readStored(storageKey: string): StoredFields {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? "");
    return typeof stored === "object" && stored !== null && !Array.isArray(stored) ? { ...stored } : {};
  } catch {
    return {};
  }
}

/** A store that keeps its `$` members as one JSON object under one key, leaving out what is at its default. */
export class PersistedReactiveStore {
  constructor(storageKey: string) {
    if (!storageKey) throw new Error("PersistedReactiveStore requires a storage key");
    let stored = readStored(storageKey);
    const defaults = new Map<string, unknown>();
    const cells = new Map<string, State<unknown>>();

    const save = () => {
      const fields = { ...stored };
      for (const [name, cell] of cells) {
        const value = untrack(() => cell.get());
        if (value === defaults.get(name)) delete fields[name];
        else fields[name] = value;
      }
      stored = fields;
      if (Object.keys(fields).length === 0) localStorage.removeItem(storageKey);
      else localStorage.setItem(storageKey, JSON.stringify(fields));
    };

    const register = (name: string, cell: State<unknown>) => {
      const initial = untrack(() => cell.get());
      defaults.set(name, initial);
      cells.set(name, cell);
      const restored = stored[name];
      if (Object.hasOwn(stored, name) && (initial === null || typeof restored === typeof initial))
        cell.set(restored);
      let isFirstRun = true;
      effect(() => {
        cell.get();
        if (!isFirstRun) save();
        isFirstRun = false;
      });
    };

    // biome-ignore lint/correctness/noConstructorReturn: the proxy is what sees the members being assigned
    return new Proxy(this, {
      defineProperty(target, key, descriptor) {
        nameMember(storageKey, key, descriptor.value);
        if (typeof key === "string" && key.startsWith("$") && descriptor.value instanceof State) {
          register(key.slice(1), descriptor.value);
        }
        return Reflect.defineProperty(target, key, descriptor);
      },
    });
  }
}
