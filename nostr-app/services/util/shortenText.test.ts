import { expect, test } from "vitest";
import { shortenText } from "./shortenText.ts";

test.each([
  ["an English text", "The boat is tied to the pier. ", 300],
  ["one in Hindi with English words", "आज weather अच्छा है और boat घाट पर है। ", 300],
  ["one in Japanese", "今日は北風が強く、ボートは港のロープにつないであります。", 300],
  ["one in Santali", "ᱱᱟᱶ ᱫᱚ ᱜᱷᱟᱴ ᱨᱮ ᱛᱚᱞ ᱢᱮᱱᱟᱜᱼᱟ ", 300],
  ["letters from two scripts in turn", "\u0915\u0e01", 37],
  ["Latin letters and Bengali digits in turn", "a\u09e7", 75],
  ["letters from ten scripts in turn", "\u0915\u0e01\u3042\u0628\u05d0\uac00\u10d0\u0561\u13a0\u1200", 37],
])("of %s as much stays as a device draws at once", (_, words, length) => {
  const text = words.repeat(200);
  expect(shortenText(text, 300)).toBe(`${text.slice(0, length)}…`);
  expect(shortenText(text.slice(0, length), 300)).toBe(text.slice(0, length));
});
