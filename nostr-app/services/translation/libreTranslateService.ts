import { readText } from "../util/readText.ts";
import { completeHttpUrl } from "../util/url.ts";
import { requestTranslation } from "./requestTranslation.ts";

const FAILURE = "Failed to translate";

/** Its codes where they are not the interface's. */
const CODES: ReadonlyMap<string, string> = new Map([
  ["pt-PT", "pt"],
  ["pt-BR", "pb"],
  ["zh-TW", "zt"],
]);

/** A translation server of the user's choice. */
export const libreTranslateService = {
  async translate(text: string, language: string, server?: string, apiKey?: string): Promise<string> {
    if (!text) return text;
    if (!server) throw new Error("LibreTranslate server address is not configured");
    const address = completeHttpUrl(server);
    if (!address) throw new Error(FAILURE);
    const target = CODES.get(language) ?? language;
    const body = { q: text, target, source: "auto", ...(apiKey && { api_key: apiKey }) };
    const url = new URL("/translate", address);
    const { isOk, error, answer } = await requestTranslation(url, { method: "POST", body }, FAILURE);
    if (!isOk) throw new Error(error || FAILURE);
    const translated = readText(answer, "translatedText");
    if (!translated) throw new Error("Translation failed");
    return translated;
  },
};
