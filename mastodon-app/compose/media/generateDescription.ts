/*
 * Sends a picture to the description service named in the settings and gives back its text.
 * canGenerateDescription tells whether to offer this at all. generateDescription wraps request in
 * a notice that stays during the wait, and turns errors into a message and undefined, so callers
 * needn't catch them.
 */
import { t } from "../../core/i18n/t.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { fetchWhole } from "../../core/util/fetchWhole.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { settings } from "../../settings.ts";

const LONGEST_WAIT_MS = 120_000;
const DESCRIBED_TYPE = /^image\/(png|jpg|jpeg|gif|webp)$/i;

export const canGenerateDescription = (type: string) =>
  Boolean(settings.MIRELO_FERROWIN_URL) && DESCRIBED_TYPE.test(type);

async function request(file: File, language: string | undefined, signal: AbortSignal): Promise<string> {
  const address = new URL(settings.MIRELO_FERROWIN_URL ?? "");
  if (language) address.searchParams.set("lang", language);
  const body = new FormData();
  body.set("image", file);
  const options = { method: "POST", body, signal, limitMs: LONGEST_WAIT_MS };
  const answer: unknown = await fetchWhole(address, (response) => response.json(), options);
  // An error that the service reports in its answer becomes the message shown to the user; an
  // empty message leads to the notice without a reason.
  if (!isRecord(answer) || answer.error) throw new Error(isRecord(answer) ? String(answer.error) : "");
  if (typeof answer.description !== "string") throw new Error("");
  return answer.description;
}

/** Has a picture described, in English unless a language is given. Says so when that fails, and gives nothing then. */
export async function generateDescription(
  file: File,
  language: string | undefined,
  signal: AbortSignal,
): Promise<string | undefined> {
  const notice = showToastNotice({ text: t("Generating description. Please wait…"), duration: -1 });
  // Hides the notice at the moment of the abort, without waiting for the request to settle.
  signal.addEventListener("abort", () => notice.hideToast());
  try {
    return await request(file, language, signal);
  } catch (error) {
    // An abort is the caller's own doing, so it isn't reported as a failure.
    if (signal.aborted) return undefined;
    const message = error instanceof Error ? error.message : "";
    if (language) {
      showToastNotice(t("Failed to generate description{0}", [message && `: ${message}`]));
    } else if (message) showToastNotice(t("Failed to generate description: {0}", [message]));
    else showToastNotice(t("Failed to generate description"));
    return undefined;
  } finally {
    notice.hideToast();
  }
}
