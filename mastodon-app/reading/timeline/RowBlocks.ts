import { getEntryKey, type TimelineEntry } from "./grouping.ts";

const BLOCK_SIZE = 50;

export interface RowBlock {
  id: number;
  entries: readonly TimelineEntry[];
}

/** One text for an entry in its place: a pinned post can stand among the others, too. */
export const getRowKey = (entry: TimelineEntry): string =>
  `${getEntryKey(entry)}${"_pinned" in entry && entry._pinned ? " pinned" : ""}`;

/**
 * Puts the entries of a long list into blocks. In each frame a browser looks through everything that stands side by side,
 * and so through the rows of only those blocks in which something changes. An entry stays in its block whatever comes or
 * goes around it: in another one it would have to be drawn anew.
 */
export class RowBlocks {
  readonly #known = new Map<string, number>();
  #newest = 0;

  arrange(entries: readonly TimelineEntry[]): RowBlock[] {
    const blocks: { id: number; entries: TimelineEntry[] }[] = [];
    const ended = new Set<number>();
    for (const entry of entries) {
      const key = getRowKey(entry);
      const known = this.#known.get(key);
      const last = blocks.at(-1);
      const next = last && last.entries.length < BLOCK_SIZE ? last.id : this.#newest + 1;
      const id = known === undefined || ended.has(known) ? next : known;
      if (id === last?.id) last.entries.push(entry);
      else {
        if (last) ended.add(last.id);
        blocks.push({ id, entries: [entry] });
      }
      this.#newest = Math.max(this.#newest, id);
      this.#known.set(key, id);
    }
    return blocks;
  }
}
