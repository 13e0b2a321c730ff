/*
 * Translates a text on the server whose address comes with each call, and keeps nothing between
 * calls. The language is turned into the server's code first, and a refused code may lead to one
 * more request with the next best.
 */
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { readText } from "../util/readText.ts";
import { completeHttpUrl } from "../util/url.ts";
import { requestTranslation } from "./requestTranslation.ts";

const FAILURE = "Failed to translate";

/** Its codes where they are not the interface's. Some servers know only the next one, which people can read, too. */
const CODES: ReadonlyMap<string, string[]> = new Map([
  ["pt-PT", ["pt"]],
  ["pt-BR", ["pb", "pt"]],
  ["zh-TW", ["zt", "zh"]],
]);
const BAD_REQUEST = 400;

/** A translation server of the user's choice. */
export const libreTranslateService = {
  async translate(text: string, language: string, server?: string, apiKey?: string): Promise<string> {
    if (!text) return text;
    if (!server) throw new Error(lookupMessage("LibreTranslate server address is not configured"));
    const address = completeHttpUrl(server);
    if (!address) throw new Error(FAILURE);
    const url = new URL("/translate", address);
    const ask = (target: string) => {
      const body = { q: text, target, source: "auto", ...(apiKey && { api_key: apiKey }) };
      return requestTranslation(url, { method: "POST", body });
    };
    // "de" has no entry and is sent unchanged, without a substitute. "pt-BR" gives "pb", then
    // "pt".
    const [target = language, nextBest] = CODES.get(language) ?? [];
    const first = await ask(target);
    // Other failures, such as a 403 for a wrong key, are not repeated, as another code wouldn't
    // help.
    const isUnknown = first.status === BAD_REQUEST && nextBest !== undefined;
    const { isOk, error, answer } = isUnknown ? await ask(nextBest) : first;
    if (!isOk) throw new Error(error || FAILURE);
    const translated = readText(answer, "translatedText");
    if (!translated) throw new Error("Translation failed");
    return translated;
  },
};
