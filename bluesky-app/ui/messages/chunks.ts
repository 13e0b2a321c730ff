const CHUNK_SIZE = 40;

export interface Row {
  key: string;
  /** All that its content depends on. */
  inputs: readonly unknown[];
  draw: () => unknown;
}
export interface Chunk {
  key: string;
  /** The same objects as in the last division where nothing has changed. */
  rows: Row[];
}

const haveSameInputs = (a: Row, b: Row): boolean => a.inputs.every((input, at) => input === b.inputs[at]);

/**
 * Divides a list that grows at both ends into pieces which the browser can leave out of its work while they are out
 * of sight. A row stays in the piece that it was first put in, so that it never has to be built anew.
 */
export class Chunks {
  readonly #chunkKeys = new Map<string, string>();
  #rows = new Map<string, Row>();
  #count = 0;

  divide(rows: readonly Row[]): Chunk[] {
    const chunks: Chunk[] = [];
    const begun = new Set<string>();
    const kept = new Map<string, Row>();
    let current: Chunk | null = null;
    for (const row of rows) {
      const known = this.#chunkKeys.get(row.key);
      const continues: boolean =
        known === undefined ? Number(current?.rows.length) < CHUNK_SIZE : known === current?.key;
      if (!current || !continues) {
        // Rows that were together may have been parted since.
        const key: string = known && !begun.has(known) ? known : `chunk ${++this.#count}`;
        current = { key, rows: [] };
        begun.add(key);
        chunks.push(current);
      }
      const previous = this.#rows.get(row.key);
      const latest = previous && haveSameInputs(previous, row) ? previous : row;
      kept.set(row.key, latest);
      current.rows.push(latest);
      this.#chunkKeys.set(row.key, current.key);
    }
    this.#rows = kept;
    return chunks;
  }
}
