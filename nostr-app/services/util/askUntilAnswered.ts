import { untilOnline } from "./untilOnline.ts";

const RETRY_AFTER_MS = 30_000;

interface AskOptions {
  /** Ends the asking: then there is no answer. */
  signal?: AbortSignal;
  onFailure?: (error: unknown) => void;
}

/** Asks until there is an answer: after each failure again in a while, and as soon as the network may be back. */
export async function askUntilAnswered<T>(
  ask: () => Promise<T>,
  options: AskOptions & { signal: AbortSignal },
): Promise<T | undefined>;
export async function askUntilAnswered<T>(
  ask: () => Promise<T>,
  options?: Omit<AskOptions, "signal">,
): Promise<T>;
export async function askUntilAnswered<T>(
  ask: () => Promise<T>,
  { signal, onFailure = (error) => console.error("No answer yet:", error) }: AskOptions = {},
): Promise<T | undefined> {
  while (!signal?.aborted) {
    try {
      const answer = await ask();
      return signal?.aborted ? undefined : answer;
    } catch (error) {
      if (signal?.aborted) break;
      onFailure(error);
      await untilOnline(RETRY_AFTER_MS, signal);
    }
  }
  return undefined;
}
