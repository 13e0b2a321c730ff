import { expect, test } from "vitest";
import { createAccount } from "../../core/storage/testStorage.ts";
import { readAccountsFile, writeAccountsFile } from "./accountsFile.ts";

const ann = { info: { id: "1", acct: "ann" }, instanceURL: "a.example" };

test("a file of which nothing can be used is refused, one with damaged accounts gives the others", () => {
  const read = (accounts: unknown[]) => readAccountsFile(JSON.stringify({ accounts }));
  expect(read([{ name: "ann" }, ann])).toEqual([ann]);
  expect(() => read([{ name: "ann" }])).toThrow();
});

test("a file holds no secrets", async () => {
  const application = { client_id: "mirelo", client_secret: "hush" };
  const account = createAccount("1", "a.example", { accessToken: "hush", application });
  expect(await writeAccountsFile([account], new Date()).text()).not.toContain("hush");
});
