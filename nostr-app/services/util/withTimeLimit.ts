export class TimeLimitError extends Error {
  override name = "TimeLimitError";
}

/** The result of a step, or a failure when it takes longer. The step itself goes on. */
export async function withTimeLimit<T>(
  step: Promise<T>,
  milliseconds?: number,
  message = `No answer within ${milliseconds} ms`,
): Promise<T> {
  if (milliseconds === undefined) return step;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TimeLimitError(message)), milliseconds);
  });
  return Promise.race([step, limit]).finally(() => clearTimeout(timer));
}
