/** A code as rows of dark and light modules, without a margin */
export type Matrix = readonly (readonly boolean[])[];

const MARKER = 7;
const HOLE_SHARE = 0.3;

/** The square in the middle that a picture takes, in modules; `end` is the first one behind it. */
export interface Hole {
  start: number;
  end: number;
  isRound: boolean;
}

export function getHole(size: number, isRound: boolean): Hole {
  const side = Math.ceil(HOLE_SHARE * size);
  const start = Math.floor((size - side) / 2);
  return { start, end: start + side, isRound };
}

function isInHole({ start, end, isRound }: Hole, x: number, y: number): boolean {
  if (x < start || x >= end || y < start || y >= end) return false;
  const center = (start + end) / 2;
  return !isRound || Math.hypot(x + 0.5 - center, y + 0.5 - center) < (end - start) / 2;
}

const isInMarker = (size: number, x: number, y: number): boolean =>
  (x < MARKER && y < MARKER) || (x >= size - MARKER && y < MARKER) || (x < MARKER && y >= size - MARKER);

/** Lines from module to module: stroked with round ends, neighbours join to bars and single ones are dots. */
export function createModulePath(matrix: Matrix, hole?: Hole): string {
  const size = matrix.length;
  const isDrawn = (x: number, y: number): boolean =>
    Boolean(matrix[y]?.[x]) && !isInMarker(size, x, y) && !(hole && isInHole(hole, x, y));
  const segments: string[] = [];
  const draw = (x: number, y: number, toX: number, toY: number) =>
    segments.push(`M ${x + 0.5} ${y + 0.5} L ${toX + 0.5} ${toY + 0.5}`);

  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      if (!isDrawn(x, y)) continue;
      if (isDrawn(x + 1, y)) draw(x, y, x + 1, y);
      if (isDrawn(x, y + 1)) draw(x, y, x, y + 1);
      const isAlone = !isDrawn(x + 1, y) && !isDrawn(x, y + 1) && !isDrawn(x - 1, y) && !isDrawn(x, y - 1);
      if (isAlone) draw(x, y, x, y);
    }
  }
  return segments.join(" ");
}
