import { MastoHttpError } from "masto";
import { getInterfaceLanguage } from "../i18n/catalogRuntime.ts";
import { t } from "../i18n/t.ts";
import { isMissing } from "./isMissing.ts";
import { LoginRequiredError } from "./pageLogin.ts";
import { readPauseMs } from "./rateLimits.ts";

const MINUTE_MS = 60_000;
/** What servers say to a request that they have never heard of */
const UNKNOWN_REQUEST = [404, 405];
/** Some servers put the name of the status before their reason. */
const STATUS_NAME =
  /^(Bad Request|Unauthorized|Forbidden|Not Found|Not Acceptable|Conflict|Gone|Request Entity Too Large|Unprocessable Entity): (?=\S)/;

/**
 * What the server gives as its reason for a refusal. The words of a server that is broken help nobody, and neither do the
 * platform's for a lost connection.
 */
export function getReason(error: unknown): string | undefined {
  if (error instanceof LoginRequiredError) return t("Login required.");
  if (!(error instanceof MastoHttpError) || error.statusCode >= 500) return undefined;
  if (error.statusCode === 429) return describePause(error);
  const isWordless = /^HTTP \d+$/.test(error.message);
  if (isWordless && UNKNOWN_REQUEST.includes(error.statusCode)) return t("Your server can't do this.");
  // Most refusals come in the user's language, this one in English only.
  if (isMissing(error) && /\bnot found\b/i.test(error.message))
    return t("It doesn't exist, or only some people may see it.");
  return isWordless ? undefined : error.message.replace(STATUS_NAME, "") || undefined;
}

function describePause({ cause }: MastoHttpError): string {
  const pauseMs = readPauseMs(cause instanceof Response ? cause.headers : new Headers());
  const format = new Intl.RelativeTimeFormat(getInterfaceLanguage() || undefined);
  return t("Your server has had too many requests. Try again {0}.", [
    format.format(Math.ceil(pauseMs / MINUTE_MS), "minute"),
  ]);
}
