import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { MAKER_API_URL } from "../constants/urls.ts";
import { readText } from "../util/readText.ts";
import { requestTranslation } from "./requestTranslation.ts";

/** The user's account at the makers' service. */
export interface TranslationAccount {
  pubkey: string;
  api_key: string;
  /** Characters that are paid for. */
  balance: number;
}

const ACCOUNT_PATH = "/v1/translation/account";
/** The service doesn't know the key that it was shown. */
const UNKNOWN_KEY_CODE = "00403";

interface CorvaneTranslateDeps {
  /** Proves who asks, by the current account's signature. */
  signHttpAuth: (url: string, method: string, content: string) => Promise<string>;
}

interface ServiceRequest {
  /** Who asks and pays, also when another account is current by now. */
  pubkey: string;
  method: "GET" | "POST";
  path: string;
  body?: object;
  authorization?: string;
  isRetried?: boolean;
  failure: string;
}

/** The makers' translations, paid by the character. */
export function createCorvaneTranslateService({ signHttpAuth }: CorvaneTranslateDeps) {
  /** Keys to the service by account. They are fetched anew after a reload. */
  const apiKeyMap = new Map<string, string>();
  let currentPubkey: string | null = null;

  function getPayer(): string {
    if (!currentPubkey) throw new Error("Please login first");
    return currentPubkey;
  }

  async function send(request: ServiceRequest): Promise<unknown> {
    const { pubkey, method, path, body, authorization, isRetried = false, failure } = request;
    const apiKey = apiKeyMap.get(pubkey);
    const { isOk, error, code, answer } = await requestTranslation(new URL(path, MAKER_API_URL), {
      method,
      headers: {
        Authorization: authorization ?? `Bearer ${apiKey ?? (await fetchAccount(pubkey)).api_key}`,
      },
      body,
    });
    if (isOk) return answer;
    if (code !== UNKNOWN_KEY_CODE || !apiKey || authorization || isRetried) throw new Error(error || failure);
    if (apiKeyMap.get(pubkey) === apiKey) apiKeyMap.delete(pubkey);
    return send({ ...request, isRetried: true });
  }

  async function fetchAccount(pubkey: string): Promise<TranslationAccount> {
    const url = new URL(ACCOUNT_PATH, MAKER_API_URL).href;
    const isKnown = apiKeyMap.has(pubkey);
    const answer = await send({
      pubkey,
      method: "GET",
      path: ACCOUNT_PATH,
      failure: lookupMessage("Something went wrong"),
      ...(!isKnown && {
        authorization: await signHttpAuth(url, "GET", "Auth to get Corvane translation service account"),
      }),
    });
    const { balance }: { balance?: unknown } = Object(answer);
    const account = {
      pubkey: readText(answer, "pubkey") ?? "",
      api_key: readText(answer, "api_key") ?? "",
      balance: typeof balance === "number" ? balance : 0,
    };
    if (account.pubkey && account.api_key) apiKeyMap.set(account.pubkey, account.api_key);
    // Another account was current when it came to signing: its balance is not this one's.
    if (account.pubkey !== pubkey) throw new Error(lookupMessage("Cancelled"));
    return account;
  }

  return {
    changeCurrentPubkey(pubkey: string | null): void {
      currentPubkey = pubkey;
    },

    getAccount: async (): Promise<TranslationAccount> => fetchAccount(getPayer()),

    async regenerateApiKey(): Promise<string> {
      const pubkey = getPayer();
      const failure = lookupMessage("Something went wrong");
      const path = "/v1/translation/regenerate-api-key";
      const apiKey = readText(await send({ pubkey, method: "POST", path, failure }), "api_key");
      if (!apiKey) throw new Error(failure);
      apiKeyMap.set(pubkey, apiKey);
      return apiKey;
    },

    async translate(text: string, target: string): Promise<string> {
      if (!text) return text;
      const answer = await send({
        pubkey: getPayer(),
        method: "POST",
        path: "/v1/translation/translate",
        body: { q: text, target },
        failure: "Failed to translate",
      });
      const translated = readText(answer, "translatedText");
      if (!translated) throw new Error("Translation failed");
      return translated;
    },
  };
}
