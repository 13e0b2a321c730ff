/*
 * Checks what the service sends to a user's LibreTranslate server and how it picks language codes.
 * The first test reads the requests from a plain mock. The others let `answerAs` pass them to the
 * practice server's route, so that its list of languages decides what is refused.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createLibreTranslateRoutes } from "../../../practice/nostr/sites/translation.ts";
import { Answer } from "../../../practice/shared/http.ts";
import { SUPPORTED_LANGUAGES } from "../../i18n/uiLanguages.ts";
import { libreTranslateService } from "./libreTranslateService.ts";

afterEach(() => void vi.unstubAllGlobals());

test("the user's server is asked under its own path, with the key that it wants", async () => {
  const request = vi.fn<typeof fetch>(async () => Response.json({ translatedText: "hallo" }));
  vi.stubGlobal("fetch", request);
  const { translate } = libreTranslateService;
  expect(await translate("hello", "de", "https://words.example/old/path", "open sesame")).toBe("hallo");
  const [url, options] = request.mock.lastCall ?? [];
  // The path of the given address is dropped: "/translate" starts at the root.
  expect(String(url)).toBe("https://words.example/translate");
  expect(JSON.parse(String(options?.body))).toEqual({
    q: "hello",
    target: "de",
    source: "auto",
    api_key: "open sesame",
  });

  // As people type it.
  await translate("hello", "de", " words.example");
  expect(String(request.mock.lastCall?.[0])).toBe("https://words.example/translate");
  // A bare IP address with a port is completed with http, while a host name gets https.
  await translate("hello", "de", "192.168.1.5:5000");
  expect(String(request.mock.lastCall?.[0])).toBe("http://192.168.1.5:5000/translate");

  await expect(translate("hello", "de")).rejects.toThrow("LibreTranslate server address is not configured");
  request.mockResolvedValue(Response.json({ error: "Invalid API key" }, { status: 403 }));
  await expect(translate("hello", "de", "https://words.example")).rejects.toThrow("Invalid API key");
});

function answerAs(routes: ReturnType<typeof createLibreTranslateRoutes>): void {
  const answer = routes["POST /translate"];
  const request: typeof fetch = async (_url, options) => {
    // The route is handed an object with `readJson` alone, which parses the body that the service
    // has really sent.
    const result = await answer?.(Object({ readJson: async () => JSON.parse(String(options?.body)) }));
    // An `Answer` carries its own status, which the service needs to see a refusal. Anything else
    // becomes JSON with status 200.
    return result instanceof Answer
      ? new Response(String(result.body), { status: result.status })
      : Response.json(result);
  };
  vi.stubGlobal("fetch", request);
}
/**
 * Takes the language alone, so `map` can call it directly and its index goes nowhere.
 */
const translate = async (language: string) =>
  libreTranslateService.translate("hello", language, "https://words.example", "open sesame");

test("the server knows every language of the interface, some by codes of its own", async () => {
  answerAs(createLibreTranslateRoutes());
  const translations = await Promise.all(
    SUPPORTED_LANGUAGES.map(async (code): Promise<[string, string]> => [code, await translate(code)]),
  );
  expect(Object.fromEntries(translations)).toMatchObject({
    "pt-PT": "[Português] hello",
    "pt-BR": "[pb] hello",
    zh: "[zh] hello",
    "zh-TW": "[zt] hello",
  });
  // This code has no entry in the service's table, so it is sent as it is and there is no second
  // code to try.
  await expect(translate("pt-XX")).rejects.toThrow("pt-xx is not supported");
});

test("a server with fewer languages translates into the nearest one", async () => {
  // "pt-BR" is asked as "pb" first, and "zh-TW" as "zt". This server refuses both, and the second
  // request with "pt" or "zh" succeeds. "de" has no such substitute, so the refusal itself is
  // thrown.
  answerAs(createLibreTranslateRoutes(["pt", "zh"]));
  expect(await Promise.all(["pt-BR", "zh-TW"].map(translate))).toEqual(["[Português] hello", "[zh] hello"]);
  await expect(translate("de")).rejects.toThrow("de is not supported");
});
