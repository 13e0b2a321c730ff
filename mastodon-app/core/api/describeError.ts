import { MastoDeserializeError, MastoHttpError, MastoTimeoutError, MastoUnexpectedError } from "masto";
import { t } from "../i18n/t.ts";
import { getReason } from "./getReason.ts";

/** What the platform and the kit say of a lost or broken answer helps nobody. */
const REQUEST_FAILURES = [
  TypeError,
  DOMException,
  MastoHttpError,
  MastoTimeoutError,
  MastoDeserializeError,
  MastoUnexpectedError,
];

/** What to tell the user of anything that was thrown. */
export function describeError(error: unknown): string {
  if (typeof error === "string") return error;
  if (!(error instanceof Error)) return JSON.stringify(error);
  const reason = getReason(error);
  if (reason) return reason;
  const isRequestFailure = REQUEST_FAILURES.some((kind) => error instanceof kind);
  return isRequestFailure ? t("Your server gave no answer. Try again in a moment.") : error.message;
}
