import { MastoHttpError } from "masto";
import { t } from "../i18n/t.ts";
import { LoginRequiredError } from "./pageLogin.ts";

/** What the server gives as its reason. The platform's own words for a lost connection help nobody. */
export function getReason(error: unknown): string | undefined {
  if (error instanceof LoginRequiredError) return t("Login required.");
  const isWorded = error instanceof MastoHttpError && !/^HTTP \d+$/.test(error.message);
  return (isWorded && error.message) || undefined;
}
