/** Runs `work` no more than `count` times at a time. Who comes then waits, in the order of their coming. */
export function limitRunning<Given extends unknown[], Result>(
  count: number,
  work: (...given: Given) => Promise<Result>,
): (...given: Given) => Promise<Result> {
  const waiting: (() => void)[] = [];
  let freeCount = count;
  return async (...given) => {
    if (freeCount > 0) freeCount -= 1;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await work(...given);
    } finally {
      const next = waiting.shift();
      if (next) next();
      else freeCount += 1;
    }
  };
}
