/*
 * Mounts the manage sheet with a stale item id and checks that a single confirmed removal still
 * empties the stubbed server's list. The sheet is given item 4, while the server holds item 5 for
 * the same account, so success depends on the sheet looking the account up again.
 */
import type { mastodon } from "masto";
import { afterEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { CollectionManageAccountsSheet } from "./CollectionManageAccountsSheet.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  localStorage.clear();
});

it("one press removes somebody whom another device has put into the collection anew", async () => {
  localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
  const ann = { id: "1", acct: "ann", username: "ann" } as mastodon.v1.Account;
  const collection = { id: "9", items: [{ id: "4", accountId: "1" }] } as mastodon.v1.Collection;
  // Snake case here, because masto turns the keys of answers into camel case; the sheet then reads
  // accountId.
  let items = [{ id: "5", account_id: "1" }];
  stubServer(({ url, method }) => {
    if (url.pathname.endsWith("/collections/9")) return { collection: { id: "9", items }, accounts: [] };
    if (method !== "DELETE") return [];
    // Deleting item 4 ends here and leaves the list as it was; only a DELETE for item 5 gets past
    // this line.
    if (!items.some(({ id }) => url.pathname.endsWith(`/items/${id}`))) return null;
    items = [];
    return {};
  });
  draw(
    <CollectionManageAccountsSheet
      collection={collection}
      accounts={[ann]}
      instance="a.example"
      onClose={() => {}}
      onDataChange={() => {}}
    />,
  );
  await page.getByRole("button", { name: "Remove…" }).click();
  await page.getByRole("menuitem").click();
  await expect.element(page.getByText("@ann removed from collection")).toBeVisible();
  expect(items).toEqual([]);
});
