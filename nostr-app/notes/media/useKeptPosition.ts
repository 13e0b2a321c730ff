import { useContext, useState } from "react";
import { EntryMemoryContext } from "../../ui/lists/useEntryState.ts";

/** In seconds. */
export interface KeptPosition {
  get: () => number;
  keep: (seconds: number) => void;
}

/**
 * How far a medium has been played. Whatever takes the place of its player goes on there: one with another address, or
 * one in a list's entry that had given up its content far out of view.
 */
export function useKeptPosition(name: string, first = 0): KeptPosition {
  const memory = useContext(EntryMemoryContext);
  const [values] = useState(() => memory?.values ?? new Map<string, unknown>());
  const key = `position ${name}`;
  return {
    get() {
      const kept = values.get(key);
      return typeof kept === "number" ? kept : first;
    },
    keep: (seconds) => void values.set(key, seconds),
  };
}
