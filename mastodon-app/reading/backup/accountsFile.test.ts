import { expect, test } from "vitest";
import { readAccountsFile } from "./accountsFile.ts";

const ann = { info: { id: "1", acct: "ann" }, instanceURL: "a.example" };

test("a file of which nothing can be used is refused, one with damaged accounts gives the others", () => {
  const read = (accounts: unknown[]) => readAccountsFile(JSON.stringify({ accounts }));
  expect(read([{ name: "ann" }, ann])).toEqual([ann]);
  expect(() => read([{ name: "ann" }])).toThrow();
});
