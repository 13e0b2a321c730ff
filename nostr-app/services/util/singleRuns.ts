interface Run {
  /** Whether people still see that it is under way. */
  isShown: boolean;
}

const runs = new Map<string, Run>();
const listeners = new Set<() => void>();

function notify(): void {
  for (const listener of listeners) listener();
}

/**
 * Runs a step that must not happen twice at a time, such as a payment, wherever on the page it is begun: while one of
 * that name runs, others are dropped. Only its own end makes room for the next, also when `showFor` milliseconds are
 * over and buttons look idle again.
 */
export async function runOnce<T>(
  name: string,
  step: () => Promise<T>,
  { showFor }: { showFor?: number } = {},
): Promise<T | undefined> {
  if (runs.has(name)) return undefined;
  const run: Run = { isShown: true };
  runs.set(name, run);
  notify();
  const timer =
    showFor === undefined
      ? undefined
      : setTimeout(() => {
          run.isShown = false;
          notify();
        }, showFor);
  try {
    return await step();
  } finally {
    clearTimeout(timer);
    runs.delete(name);
    notify();
  }
}

export const isShownRunning = (name: string): boolean => runs.get(name)?.isShown ?? false;

export function listenRuns(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
