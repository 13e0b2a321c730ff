/*
 * Checks that the server's own words reach the user when it refuses another member. The stubbed
 * server finds one account, rejects adding it and lists no items.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { CollectionAddAccountSheet } from "./CollectionAddAccountSheet.tsx";

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("a full collection says why nobody else can join it", async () => {
  const ann = { id: "1", acct: "ann", username: "ann", feature_approval: { current_user: "automatic" } };
  const error = "Validation failed: Collection items are too many, no more than 25 are allowed";
  // The order matters, as the first match answers. After the refused POST the sheet fetches
  // collection 9 to see whether the account got in after all; the empty items make it report the
  // original error.
  stubServer(({ url, method }) => {
    if (url.pathname.endsWith("/search")) return [ann];
    if (method === "POST") return Response.json({ error }, { status: 422 });
    return url.pathname.endsWith("/collections/9")
      ? { collection: { id: "9", items: [] }, accounts: [] }
      : [];
  });
  draw(
    <CollectionAddAccountSheet collectionId="9" instance="a.example" onAdded={() => {}} onClose={() => {}} />,
  );
  await page.getByRole("searchbox").fill("ann");
  // Enter searches at once instead of after the typing delay.
  await userEvent.keyboard("{Enter}");
  await page.getByRole("button", { name: "Add", exact: true }).click();
  await expect.element(page.getByText(error)).toBeVisible();
});
