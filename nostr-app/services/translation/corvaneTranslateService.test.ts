/*
 * Runs the translation service against a `fetch` that plays the server in memory. That server
 * tells who pays from the Authorization header alone: a signature names the account directly, a
 * bearer key is looked up in `keys`. The tests then change keys, signer or answers between calls,
 * and check who signed, who paid and which message comes out.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCorvaneTranslateService } from "./corvaneTranslateService.ts";

const [ALICE, BOB] = ["a".repeat(64), "b".repeat(64)];

/** The makers' service, with a key for each account. */
function startService() {
  const keys = new Map<string, string>();
  const payers: string[] = [];
  let signer = ALICE;
  const signHttpAuth = vi.fn(async () => `Nostr ${signer}`);
  const request = vi.fn<typeof fetch>(async (url, options) => {
    const path = new URL(String(url)).pathname;
    const [scheme, secret = ""] = (new Headers(options?.headers).get("authorization") ?? "").split(" ");
    // A "Nostr" header holds the pubkey itself. For a "Bearer" one the account is found by its
    // key, so a replaced key finds nobody and gets the 403 below.
    const payer = scheme === "Nostr" ? secret : [...keys].find(([, key]) => key === secret)?.[0];
    if (!payer) return Response.json({ error: "Invalid API key.", code: "00403" }, { status: 403 });
    if (path.endsWith("/account")) {
      // The header is split at spaces, so a key must not contain one.
      if (!keys.has(payer)) keys.set(payer, `key of ${payer}`.replaceAll(" ", "-"));
      return Response.json({ pubkey: payer, api_key: keys.get(payer), balance: 5 });
    }
    if (path.endsWith("/regenerate-api-key")) {
      keys.set(payer, "new-key");
      return Response.json({ api_key: "new-key" });
    }
    // Just translations get this far, so `payers` has one entry for each that was paid.
    payers.push(payer);
    return Response.json({ translatedText: "hallo" });
  });
  vi.stubGlobal("fetch", request);
  const service = createCorvaneTranslateService({ signHttpAuth });
  const switchTo = (pubkey: string) => {
    signer = pubkey;
    service.changeCurrentPubkey(pubkey);
  };
  switchTo(ALICE);
  return { ...service, keys, payers, request, signHttpAuth, switchTo };
}

let service: ReturnType<typeof startService>;
beforeEach(() => {
  service = startService();
});
afterEach(() => {
  vi.unstubAllGlobals();
});

test("an account signs once, and a key that the service has forgotten is replaced by itself", async () => {
  expect(await service.translate("hello", "de")).toBe("hallo");
  expect(await service.translate("hello", "de")).toBe("hallo");
  expect(service.signHttpAuth).toHaveBeenCalledTimes(1);
  // The next call still sends the old key, gets code 00403, drops that key, signs for the account
  // anew and repeats the translation with "another".
  service.keys.set(ALICE, "another");
  expect(await service.translate("hello", "de")).toBe("hallo");
  expect(service.signHttpAuth).toHaveBeenCalledTimes(2);
});

test("who asked pays, whoever is current by now", async () => {
  await service.getAccount();
  const renewal = service.regenerateApiKey();
  // The renewal has already read Alice as its account. Were the new key stored under whoever is
  // current when the answer comes, Bob would translate with Alice's key and she would pay.
  service.switchTo(BOB);
  await renewal;
  await service.translate("hello", "de");
  expect(service.payers).toEqual([BOB]);
});

test("a translation that would be signed by another account ends", async () => {
  service.signHttpAuth.mockImplementationOnce(async () => `Nostr ${BOB}`);
  await expect(service.translate("hello", "de")).rejects.toThrow("Cancelled");
  expect(service.payers).toEqual([]);
});

test.each([
  ["Insufficient balance.", async () => Response.json({ error: "Insufficient balance." }, { status: 402 })],
  ["Failed to translate", async () => Response.json({}, { status: 500 })],
  ["Try again later", async () => new Response("<html>", { status: 502 })],
  ["Try again later", async () => Promise.reject(new TypeError("Failed to fetch"))],
  ["Translation failed", async () => Response.json({})],
])("a failure says: %s", async (message, answer) => {
  // With the key fetched beforehand, the single mocked answer goes to the translation and not to
  // the account request.
  await service.getAccount();
  service.request.mockImplementationOnce(answer);
  await expect(service.translate("hello", "de")).rejects.toThrow(message);
});
