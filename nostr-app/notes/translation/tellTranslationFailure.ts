import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { toast } from "../../providers/toast.ts";

/** What an error says when the service has given no reason. The reader's own language has words for it. */
const NO_REASONS = ["", "Translation failed", "Failed to translate"];

/** Gives the reason, in the words of the service. */
export function tellTranslationFailure(error: unknown): string {
  const whatFailed = lookupMessage("Translation failed");
  const reason = error instanceof Error ? error.message : "";
  toast.error(NO_REASONS.includes(reason) ? whatFailed : `${whatFailed}: ${reason}`);
  return reason;
}
