import { readdir, readFile } from "node:fs/promises";
import { resolve } from "node:path";
import { expect, it } from "vitest";
import { readTexts, toCatalog } from "./build/readTexts.ts";
import { translate } from "./build/translate.ts";

it("gives every text in the client the values and elements that it names", async () => {
  const { problems } = await readTexts(resolve(import.meta.dirname, ".."));
  expect(problems).toEqual([]);
});

it("finds no mistake in the translations", async () => {
  const english = toCatalog(await readTexts(resolve(import.meta.dirname, "..")));
  const names = (await readdir(import.meta.dirname)).filter((name) => name.endsWith(".po"));
  const problems = names.map(async (name) => {
    const content = await readFile(resolve(import.meta.dirname, name), "utf8");
    return translate(english, content).problems.map((problem) => `${name}: ${problem}`);
  });
  expect((await Promise.all(problems)).flat()).toEqual([]);
});
