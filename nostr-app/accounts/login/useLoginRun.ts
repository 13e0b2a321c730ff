import { useState } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useIsShown } from "../forms/useIsShown.ts";
import { PasswordCancelledError } from "../session/passwordPrompts.ts";

export interface LoginRun {
  isBusy: boolean;
  /** Why the last try has failed; "" when nothing is to be told. */
  error: string;
  setError: (error: string) => void;
  run: (logIn: () => Promise<unknown>) => Promise<void>;
}

/**
 * Runs the login of a form. Success counts only while the form is shown: by then the dialog may hold something else,
 * which must not be closed.
 */
export function useLoginRun(onLoginSuccess: () => void): LoginRun {
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState("");
  const isShown = useIsShown();

  async function run(logIn: () => Promise<unknown>): Promise<void> {
    setError("");
    setIsBusy(true);
    try {
      await logIn();
      if (isShown()) onLoginSuccess();
    } catch (failure) {
      const isCancelled = failure instanceof PasswordCancelledError;
      setError(
        isCancelled ? "" : (failure instanceof Error && failure.message) || lookupMessage("Login failed"),
      );
    } finally {
      setIsBusy(false);
    }
  }
  return { isBusy, error, setError, run };
}
