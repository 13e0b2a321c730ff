import { afterEach, expect, test, vi } from "vitest";
import { getPostLangs, isAndroid, isIOS, isSafari } from "../utils.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

test.each([
  [["en-US", "en-GB", "de-DE", "fr-FR", "es"], "en", ["en", "de", "fr"]],
  [[], "pt-BR", ["pt"]],
  [[], "", ["en"]],
  [["C"], "C", ["en"]],
])("languages %j are written as %s", (languages, language, codes) => {
  vi.stubGlobal("navigator", { languages, language });
  expect(getPostLangs()).toEqual(codes);
});

const WEBKIT = "AppleWebKit/605.1.15 (KHTML, like Gecko)";
test.each([
  [
    `Mozilla/5.0 (Macintosh) ${WEBKIT} Version/17.4 Safari/605.1.15`,
    0,
    { safari: true, ios: false, android: false },
  ],
  [
    `Mozilla/5.0 (Macintosh) ${WEBKIT} Version/17.4 Safari/605.1.15`,
    5,
    { safari: true, ios: true, android: false },
  ],
  [`Mozilla/5.0 (iPhone) ${WEBKIT} Mobile/15E148`, 5, { safari: false, ios: true, android: false }],
  [
    `Mozilla/5.0 (Linux; Android 14) ${WEBKIT} Chrome/124 Mobile Safari/537.36`,
    5,
    { safari: false, ios: false, android: true },
  ],
])("%s with %i touch points", (userAgent, maxTouchPoints, device) => {
  vi.stubGlobal("navigator", { userAgent, maxTouchPoints });
  expect({ safari: isSafari(), ios: isIOS(), android: isAndroid() }).toEqual(device);
});
