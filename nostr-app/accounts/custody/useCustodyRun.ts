import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getKeyCustodyErrorMessage } from "../../services/custody/custodyErrors.ts";

export interface CustodyRun<Progress extends string> {
  /** What is being done; null when nothing is. */
  progress: Progress | null;
  /** Why the last try has failed. */
  error: string | undefined;
  /** Does one thing at a time. `show` tells how far it has got. */
  run: (first: Progress, work: (show: (progress: Progress) => void) => Promise<void>) => Promise<void>;
  forgetError: () => void;
}

/** Runs the steps of a key-custody dialog, and says what goes wrong: a window that the user has closed doesn't. */
export function useCustodyRun<Progress extends string>(): CustodyRun<Progress> {
  const t = useMessages();
  const [progress, setProgress] = useState<Progress | null>(null);
  const [error, setError] = useState<string>();

  async function run(
    first: Progress,
    work: (show: (progress: Progress) => void) => Promise<void>,
  ): Promise<void> {
    setError(undefined);
    setProgress(first);
    try {
      await work(setProgress);
    } catch (failure) {
      setError(getKeyCustodyErrorMessage(failure, t));
    } finally {
      setProgress(null);
    }
  }
  return { progress, error, run, forgetError: () => setError(undefined) };
}
