import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { PasswordCancelledError } from "./passwordPrompts.ts";

/** Who has closed the question for a password needs no message. */
export function showLoginFailure(error: unknown): void {
  if (!(error instanceof PasswordCancelledError)) showFailure(lookupMessage("Login failed"), error);
}
