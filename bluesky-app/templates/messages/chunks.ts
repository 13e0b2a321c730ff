const CHUNK_SIZE = 40;

interface Keyed {
  key: string;
}
export interface Chunk<Row extends Keyed> extends Keyed {
  rows: Row[];
}

/**
 * Divides a list that grows at both ends into pieces which the browser can leave out of its work while they are out
 * of sight. A row stays in the piece that it was first put in, so that it never has to be built anew.
 */
export class Chunks {
  readonly #chunkKeys = new Map<string, string>();
  #count = 0;

  divide<Row extends Keyed>(rows: readonly Row[]): Chunk<Row>[] {
    const chunks: Chunk<Row>[] = [];
    const begun = new Set<string>();
    let current: Chunk<Row> | null = null;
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
      current.rows.push(row);
      this.#chunkKeys.set(row.key, current.key);
    }
    return chunks;
  }
}
