/** Gives null where `work` throws, for platform functions that may be refused. */
export function attempt<Result>(work: () => Result): Result | null {
  try {
    return work();
  } catch {
    return null;
  }
}
