/*
 * Holds the catalogue of each language against the English texts and keys, and the keys against
 * the client's code. The sets at the top part plural keys from single ones, because languages
 * differ in their plural forms and those get a check of their own. The last two tests read the
 * source files as text and look for keys that translators were never given.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import type { MessageCatalogue } from "./catalogues.ts";
import { listKeys } from "./en/listKeys.ts";
import { ENGLISH } from "./en/texts.ts";
import { catalogueLoaders } from "./uiLanguages.ts";

/** These are shown in English in every language. */
const ONLY_ENGLISH = new Set(["Drop files to upload", "Create Poll", "Zap failed"]);

const PLURAL_SUFFIX = /_(zero|one|two|few|many|other)$/;
/**
 * "minute ago_one" and "minute ago_other" yield "minute ago" once, as only the "_other" form is
 * taken.
 */
const pluralKeys = Object.keys(ENGLISH).flatMap((key) =>
  key.endsWith("_other") ? [key.replace(PLURAL_SUFFIX, "")] : [],
);
/**
 * The ending alone doesn't decide. "minute ago_few" is a plural form, though English has none like
 * it, because "minute ago" is a plural key.
 */
const isPluralForm = (key: string) =>
  PLURAL_SUFFIX.test(key) && pluralKeys.includes(key.replace(PLURAL_SUFFIX, ""));
const singleKeys = new Set(listKeys().filter((key) => !isPluralForm(key) && !ONLY_ENGLISH.has(key)));

/** The placeholders of a text as one string. A plural form may name its number in words. */
function listPlaceholders(key: string, text: string): string {
  // A formatter belongs to the name: "{{timestamp, date}}" gives "timestamp, date", so a
  // translation must keep both.
  const names = [...text.matchAll(/\{\{([^{}]+)\}\}/g)].map(([, name = ""]) => name);
  // Sorted, since another language may need its placeholders in another order.
  return names
    .filter((name) => !(name === "count" && isPluralForm(key)))
    .sort()
    .join();
}

function getEnglishText(key: string): string {
  // Forms that English lacks are measured by "_other": "minute ago_few" by "{{count}} minutes
  // ago".
  const form = isPluralForm(key) ? key.replace(PLURAL_SUFFIX, "_other") : key;
  return ENGLISH[form] ?? key;
}

/** What no text may have: a brace that belongs to no placeholder, space at its ends, line breaks, direction marks. */
const FLAW = /^$|^\s|\s$|\n|[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/;
/**
 * Whole placeholders are taken out first, so a brace that remains, as in "{n}" or "{{n}", is a
 * mistake.
 */
const hasFlaw = (text: string) => FLAW.test(text) || /[{}]/.test(text.replace(/\{\{[^{}]+\}\}/g, ""));

const loaders: [string, () => Promise<MessageCatalogue>][] = Object.entries(catalogueLoaders);

describe.each(loaders)("the texts in %s", (_code, load) => {
  test("stand under the shared keys, every one of them", async () => {
    const catalogue = await load();
    // A text that stays English is written down like the others: what is missing here was forgotten.
    const missing = [...singleKeys].filter((key) => !Object.hasOwn(catalogue, key));
    // Plural forms pass here; whether all of them are there is tested per language further down.
    const unknown = Object.keys(catalogue).filter((key) => !singleKeys.has(key) && !isPluralForm(key));
    expect({ missing, unknown }).toEqual({ missing: [], unknown: [] });
  });

  test("have the placeholders of the English ones, and nothing that breaks a line", async () => {
    const texts = Object.entries(await load());
    const wrong = texts.filter(
      ([key, text]) =>
        hasFlaw(text) || listPlaceholders(key, text) !== listPlaceholders(key, getEnglishText(key)),
    );
    expect(wrong).toEqual([]);
  });

  test("name a button as it is written on the button", async () => {
    const catalogue = await load();
    const advice = Object.keys(catalogue).find((key) => key.includes('"Export private key"')) ?? "";
    expect(catalogue[advice]).toContain(catalogue["Export private key"]);
  });
});

test.each<[string, () => Promise<MessageCatalogue>]>([["en", async () => ENGLISH], ...loaders])(
  "%s has a form of its own for every count",
  async (code, load) => {
    const catalogue = await load();
    const rules = new Intl.PluralRules(code);
    // The counts from 0 to 100 give "_one" and "_other" in English and all six forms in Arabic.
    // Forms that only fractions or larger numbers take are not demanded.
    const forms = new Set(Array.from({ length: 101 }, (_, count) => `_${rules.select(count)}`));
    const missing = pluralKeys.flatMap((key) =>
      [...forms].map((form) => key + form).filter((form) => !Object.hasOwn(catalogue, form)),
    );
    expect(missing).toEqual([]);
  },
);

test("Persian words keep the sign that parts them without a space", async () => {
  const catalogue = await catalogueLoaders.fa?.();
  // The sign is a zero-width non-joiner, which `FLAW` leaves out on purpose of its direction
  // marks.
  expect(catalogue?.Notes).toBe("یادداشت\u200cها");
});

const client = join(import.meta.dirname, "..");
const codePaths = readdirSync(client, { recursive: true, encoding: "utf8" }).filter(
  (path) => /\.tsx?$/.test(path) && !/node_modules|i18n|\.test\.|test[A-Z]/.test(path),
);

test("translators know every text that a screen looks up", () => {
  // Finds only keys written in double quotes as the first argument; keys from constants or
  // templates go unseen.
  const lookUps = codePaths.flatMap((path) => [
    ...readFileSync(join(client, path), "utf8").matchAll(/\b(?:t|lookupMessage)\(\s*("(?:[^"\\]|\\.)+")/g),
  ]);
  const keys = new Set(lookUps.map(([, literal = ""]): string => JSON.parse(literal)));
  // Code looks up "minute ago", while the lists have only its forms, so the plural keys are added.
  const known = new Set([...listKeys(), ...pluralKeys]);
  // A pattern that no longer matches the code would find nothing and pass; this number prevents
  // it.
  expect(keys.size).toBeGreaterThan(500);
  expect([...keys].filter((key) => !known.has(key))).toEqual([]);
});

test("translators know how each failure of the user's lists begins", () => {
  const known = new Set(listKeys());
  const literals = codePaths
    .filter((path) => path.startsWith("providers"))
    .flatMap((path) => readFileSync(join(client, path), "utf8").split("\n"))
    .filter((line) => !/console\.|new Error/.test(line))
    .flatMap((line) => Array.from(line.matchAll(/"(Failed to [^"]+)"/g), ([, text = ""]) => text));
  expect(literals.length).toBeGreaterThan(20);
  expect(literals.filter((text) => !known.has(text))).toEqual([]);
});
