import { resolve } from "node:path";
import { expect, it } from "vitest";
import { readTexts } from "./build/readTexts.ts";

it("gives every text in the client the values and elements that it names", async () => {
  const { problems } = await readTexts(resolve(import.meta.dirname, ".."));
  expect(problems).toEqual([]);
});
