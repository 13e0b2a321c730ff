/** As Node has it; the clients' types, with which their tests are checked, know nothing of it. */
interface ProcessorTime {
  user: number;
  system: number;
}
declare const process: { cpuUsage(before?: ProcessorTime): ProcessorTime };

const SMALL = 10_000;
const TIMES_LARGER = 16;
const MOST_ROUNDS = 5;
/** Collecting what was thrown away grows a little faster than the work itself. */
const LIMIT = 1.75;

/** Some ten steps for each character. What is quicker is measured with it: memory alone makes jumps as large. */
function countUp(size: number): number {
  let sum = 0;
  for (let step = 0; step < size * 10; step++) sum = Math.imul(sum, 31) + step;
  return sum;
}

/** In microseconds of the processor's time, which passes only while this process has it. */
function measureCost(size: number, work: (size: number) => unknown): number {
  const before = process.cpuUsage();
  work(size);
  countUp(size);
  const { user, system } = process.cpuUsage(before);
  return user + system;
}

/**
 * Whether work grows far more than what it is given, as when it looks from each character to the end. Only the cheapest
 * round of each size counts, for others had to share memory; one good comparison is enough.
 */
export function growsQuadratically(work: (size: number) => unknown): boolean {
  let [small, large] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < MOST_ROUNDS; round++) {
    small = Math.min(small, measureCost(SMALL, work));
    large = Math.min(large, measureCost(SMALL * TIMES_LARGER, work));
    if (round > 0 && large / small < TIMES_LARGER ** LIMIT) return false;
  }
  return true;
}
