import { afterEach, expect, test, vi } from "vitest";
import { libreTranslateService } from "./libreTranslateService.ts";

afterEach(() => void vi.unstubAllGlobals());

test("the user's server is asked under its own path, with the key that it wants", async () => {
  const request = vi.fn<typeof fetch>(async () => Response.json({ translatedText: "hallo" }));
  vi.stubGlobal("fetch", request);
  const { translate } = libreTranslateService;
  expect(await translate("hello", "de", "https://words.example/old/path", "open sesame")).toBe("hallo");
  const [url, options] = request.mock.lastCall ?? [];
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

  await expect(translate("hello", "de")).rejects.toThrow("LibreTranslate server address is not configured");
  request.mockResolvedValue(Response.json({ error: "Invalid API key" }, { status: 403 }));
  await expect(translate("hello", "de", "https://words.example")).rejects.toThrow("Invalid API key");
});
