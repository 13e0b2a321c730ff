import type { Facet } from "../wire.ts";

/** The facet narrowed to a part of the text; outside of that part its end comes before its start. */
export function clampFacetIndex<T extends { index: Facet["index"] }>(
  facet: T,
  { byteStart, byteEnd }: { byteStart: number; byteEnd: number },
): T {
  return {
    ...facet,
    index: {
      ...facet.index,
      byteStart: Math.max(facet.index.byteStart, byteStart),
      byteEnd: Math.min(facet.index.byteEnd, byteEnd),
    },
  };
}
