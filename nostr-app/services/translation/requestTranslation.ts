import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { readText } from "../util/readText.ts";

/** Long articles take their time. */
const TIME_LIMIT_MS = 60_000;

interface TranslationAnswer {
  isOk: boolean;
  status: number;
  /** Why the service refused, in its words. */
  error: string | undefined;
  code: string | undefined;
  answer: unknown;
}

/** Asks a translation service. Fails where there is no answer that one could read. */
export async function requestTranslation(
  url: URL,
  options: { method: string; headers?: Record<string, string>; body?: object | undefined },
): Promise<TranslationAnswer> {
  const { method, headers, body } = options;
  try {
    const response = await fetch(url, {
      method,
      headers: { "Content-Type": "application/json", ...headers },
      ...(body && { body: JSON.stringify(body) }),
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    });
    const answer: unknown = await response.json();
    const { ok: isOk, status } = response;
    return { isOk, status, error: readText(answer, "error"), code: readText(answer, "code"), answer };
  } catch (error) {
    throw new Error(lookupMessage("Try again later or check your connection"), { cause: error });
  }
}
