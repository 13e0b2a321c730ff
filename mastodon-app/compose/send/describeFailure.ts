import { MastoHttpError } from "masto";
import { LoginRequiredError } from "../../core/api/pageLogin.ts";
import { t } from "../../core/i18n/t.ts";

/** What the server gives as its reason. The platform's own words for a lost connection help nobody. */
export function getReason(error: unknown): string | undefined {
  if (error instanceof LoginRequiredError) return t("Login required.");
  const isWorded = error instanceof MastoHttpError && !/^HTTP \d+$/.test(error.message);
  return (isWorded && error.message) || undefined;
}

export const describeFailure = (error: unknown): string =>
  getReason(error) ?? t("Your server gave no answer. What you wrote is still here: try again in a moment.");
