/** As Node has it; the clients' types, with which their tests are checked, know nothing of it. */
interface ProcessorTime {
  user: number;
  system: number;
}
declare const process: { cpuUsage(before?: ProcessorTime): ProcessorTime };

const SMALL = 5000;
const TIMES_LARGER = 16;
const MOST_ROUNDS = 5;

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
 * By which power the work grows with the size of what it is given: 1 when it takes each character once, 2 when it looks
 * from each character to the end. Only the cheapest round of each size counts, for others had to share memory; rounds are
 * added while the answer is nearer to 2.
 */
export function measureGrowth(work: (size: number) => unknown): number {
  let [small, large, growth] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, 2];
  for (let round = 0; round < MOST_ROUNDS && (round < 2 || growth >= 1.5); round++) {
    small = Math.min(small, measureCost(SMALL, work));
    large = Math.min(large, measureCost(SMALL * TIMES_LARGER, work));
    growth = Math.log(large / small) / Math.log(TIMES_LARGER);
  }
  return growth;
}
