import { createContext, useContext, useState } from "react";

type EntryValue = string | number | boolean;

/** What the components inside one entry of a list want to find again. */
interface EntryMemory {
  values: Map<string, EntryValue>;
  /** Called when the user has opened or chosen something. */
  onChange: () => void;
}
export const EntryMemoryContext = createContext<EntryMemory | undefined>(undefined);

/** A method's type, so that one implementation serves all kinds of values. */
type Keep<T> = { keep(value: T): void }["keep"];
type Kept<T> = [value: T, keep: Keep<T>];

/**
 * State that stays while an entry of a long list gives up its content far out of view: an opened text, an uncovered
 * picture. The name is the component's own within the entry. Elsewhere it is ordinary state.
 */
export function useEntryState(name: string, first: boolean): Kept<boolean>;
export function useEntryState(name: string, first: number): Kept<number>;
export function useEntryState(name: string, first: string): Kept<string>;
export function useEntryState(name: string, first: EntryValue): Kept<EntryValue>;
export function useEntryState(name: string, first: EntryValue): Kept<EntryValue> {
  const memory = useContext(EntryMemoryContext);
  const [value, setValue] = useState(() => {
    const kept = memory?.values.get(name);
    return typeof kept === typeof first && kept !== undefined ? kept : first;
  });
  const keep = (next: EntryValue) => {
    memory?.values.set(name, next);
    memory?.onChange();
    setValue(next);
  };
  return [value, keep];
}
