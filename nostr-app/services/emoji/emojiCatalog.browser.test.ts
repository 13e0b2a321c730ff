/*
 * Runs the search for native emoji with the real data files, switching the interface language to
 * see names in that language and English ones work side by side.
 */
import { expect, onTestFinished, test } from "vitest";
import { setLanguage } from "../../i18n/catalogues.ts";
import { searchNativeEmojis } from "./emojiCatalog.ts";

const find = async (query: string) => (await searchNativeEmojis(query, 20)).map(({ char }) => char);

test("emoji are found by their names in the language of the interface, and by the English ones", async () => {
  onTestFinished(() => setLanguage("en"));
  expect(await find("regenbogen")).toEqual([]);
  setLanguage("de");
  // English names serve until the others have come.
  await expect.poll(async () => (await find("regenbogen"))[0]).toBe("🌈");
  expect((await find("rainbow"))[0]).toBe("🌈");
  // Both catalogues may match here, and an emoji found in both must be listed once.
  const found = await find("regen");
  expect(new Set(found).size).toBe(found.length);
  // Nobody has written down the Persian ones.
  setLanguage("fa");
  expect((await find("rainbow"))[0]).toBe("🌈");
});
