import type { ReactNode } from "react";
import { ListEntry } from "./ListEntry.tsx";
import { useStepwiseItems } from "./useStepwiseItems.tsx";
import "./listEnd.css";

interface StepwiseListProps<T> {
  items: T[];
  /** Two items may have the same key. */
  getKey: (item: T) => string;
  row: (item: T) => ReactNode;
  /** So many more show each time the reader comes to the end. */
  step?: number;
  /** Follows the last item. */
  end?: ReactNode;
}

/** What stands in a list twice needs two keys, and keeps them when others join above. */
function createKeys(names: string[]): string[] {
  const counts = new Map<string, number>();
  return names.map((name) => {
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return count === 1 ? name : `${name} ${count}`;
  });
}

/** A list that is known whole, drawn as far as somebody reads. */
export function StepwiseList<T>({ items, getKey, row, step = 10, end }: StepwiseListProps<T>) {
  const { visibleItems, restMark } = useStepwiseItems(items, step);
  const keys = createKeys(visibleItems.map(getKey));
  return (
    <>
      {visibleItems.map((item, index) => (
        <ListEntry key={keys[index]} name={keys[index]}>
          {row(item)}
        </ListEntry>
      ))}
      {restMark}
      {visibleItems.length === items.length && end}
    </>
  );
}
