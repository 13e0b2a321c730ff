import pRetry from "p-retry";
import { settings } from "../../../settings.ts";
import { fetchWhole, type WholeRequest } from "../../util/fetchWhole.ts";
import { isRecord } from "../../util/isRecord.ts";
import { memoizeAsync } from "../../util/memoize.ts";
import { serverURL } from "../../util/serverURL.ts";
import type { Translation } from "./translation.ts";

/** Longer texts don't fit into an address. */
const MAX_GET_LENGTH = 2000;
/** Servers take no longer ones. There a Japanese letter is nine signs. */
const MAX_ADDRESS_LENGTH = 8000;
const RETRIES = 3;
export const ATTEMPT_TIMEOUT_MS = 30_000;
export const TRANSLATION_EXPIRY_MS = 3_600_000;

export function listParlonHosts(): string[] {
  return (settings.MIRELO_PARLON_INSTANCES ?? "").split(/\s+/).filter(Boolean);
}

/** Whether this site has a translation proxy: without one there is nothing to offer. */
export const hasTranslator = () => listParlonHosts().length > 0;

/** The host that answered last; the next one takes over when it fails. */
let hostIndex = 0;

async function readAnswer(response: Response): Promise<unknown> {
  if (!response.ok) throw new Error(response.statusText);
  return response.json();
}

function request(text: string, source: string, target: string): Promise<unknown> {
  const hosts = listParlonHosts();
  const address = `${serverURL(hosts[hostIndex % hosts.length] ?? "")}/api/v1/translate`;
  const query = { sl: source, tl: target, text };
  const options: WholeRequest = {
    priority: "low",
    referrerPolicy: "no-referrer",
    limitMs: ATTEMPT_TIMEOUT_MS,
  };
  const parameters = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  const whole = `${address}?${parameters.join("&")}`;
  if (text.length <= MAX_GET_LENGTH && whole.length <= MAX_ADDRESS_LENGTH)
    return fetchWhole(whole, readAnswer, options);
  return fetchWhole(address, readAnswer, {
    ...options,
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(query),
  });
}

const readText = (value: unknown) => (typeof value === "string" && value ? value : undefined);

async function attemptTranslation(text: string, source: string, target: string): Promise<Translation> {
  const answer = await request(text, source, target);
  const content = isRecord(answer) && readText(answer.translated_text);
  if (!isRecord(answer) || !content) throw new Error("No translation in the answer");
  return {
    content,
    detectedSourceLanguage: readText(answer.detected_language),
    pronunciation: readText(answer.pronunciation),
    provider: "parlon",
  };
}

/** Asks the translation proxies, one after the other. What they have answered holds for an hour. */
export const parlonTranslate = memoizeAsync(
  (text: string, source: string, target: string): Promise<Translation> =>
    pRetry(() => attemptTranslation(text, source, target), {
      retries: RETRIES,
      minTimeout: 500,
      onFailedAttempt: () => {
        hostIndex++;
      },
    }),
  { expires: TRANSLATION_EXPIRY_MS },
);
