import type { ReactNode } from "react";
import { ListEntry } from "./ListEntry.tsx";
import { useInfiniteScroll } from "./useInfiniteScroll.ts";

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

const loadNothing = async () => false;

/** A list that is known whole, drawn as far as somebody reads. */
export function StepwiseList<T>({ items, getKey, row, step = 10, end }: StepwiseListProps<T>) {
  const { visibleItems, bottomRef } = useInfiniteScroll({ items, showCount: step, onLoadMore: loadNothing });
  return (
    <>
      {visibleItems.map((item, index) => (
        <ListEntry key={`${index} ${getKey(item)}`}>{row(item)}</ListEntry>
      ))}
      <div ref={bottomRef} />
      {visibleItems.length === items.length && end}
    </>
  );
}
