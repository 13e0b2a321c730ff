/*
 * Checks when the sheet of accounts warns that its list may be incomplete: for somebody on another
 * server, but not for somebody on the user's own. The list itself is always empty, so the warning
 * depends only on whom it is about.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { states } from "../../core/state/states.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { GenericAccountsSheet } from "./GenericAccountsSheet.tsx";

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  states.showGenericAccounts = false;
});

it.each([
  { acct: "ann", isTold: false },
  { acct: "ann@b.example", isTold: true },
])(
  "a list of people about $acct says when the server may know only some of them",
  async ({ acct, isTold }) => {
    stubServer(() => []);
    const key = "a.example/1";
    states.statuses[key] = createStatus("1", { account: { id: "1", acct, username: "ann" } as never });
    const fetchAccounts = async () => ({ value: [], done: true });
    // The sheet can learn this in two ways, from a flag in the request or from the author of the
    // stored post, and both must lead to the same result.
    for (const request of [{ isAboutRemote: acct.includes("@") }, { postID: key }]) {
      states.showGenericAccounts = { fetchAccounts, ...request };
      draw(<GenericAccountsSheet postID={request.postID} onClose={() => {}} />);
      await expect.element(page.getByText("Nothing to show")).toBeVisible();
      expect(page.getByText("Some people may be missing").query() !== null).toBe(isTold);
      clearPage();
    }
  },
);
