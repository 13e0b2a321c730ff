import { useLayoutEffect, useState } from "preact/hooks";
import { watchBarredPeople } from "./barredPeople.ts";

/** Another number each time the user has muted or blocked somebody, or taken that back. */
export function useBarrings(): number {
  const [count, setCount] = useState(0);
  useLayoutEffect(() => watchBarredPeople(() => setCount((now) => now + 1)), []);
  return count;
}
