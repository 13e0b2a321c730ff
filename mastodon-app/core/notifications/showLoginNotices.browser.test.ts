/*
 * Follows the login notice through its whole life: absent, shown, pressed and taken away. The
 * accounts in localStorage drive it, rewritten as another tab would, while the page holds on to
 * the account it first spoke for.
 */
import { expect, it, vi } from "vitest";
import { clientApi } from "../api/clients.ts";
import { stubServer } from "../api/testServer.ts";
import { toastKit } from "../kit/toasts/showToastNotice.ts";
import { createAccount } from "../storage/testStorage.ts";
import { showLoginNotices } from "./showLoginNotices.ts";

/** As when another tab has written the accounts. */
function writeElsewhere(...accounts: object[]): void {
  localStorage.accounts = JSON.stringify(accounts);
  // A browser sends storage events only to the other pages, so the one that wrote has to be told
  // by hand.
  window.dispatchEvent(new StorageEvent("storage", { key: "accounts" }));
}

it("asks for a login when another tab has removed the page's account, until that has signed in again", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example"), createAccount("2", "b.example")]);
  stubServer(() => ({}));
  // Loaded beforehand, so that the notice can be looked for right after the accounts change,
  // without waiting.
  await toastKit.load();
  showLoginNotices();
  const isShown = () => document.body.textContent?.includes("Login required.");
  // The page begins to speak for its account.
  await clientApi()
    .masto.v1.preferences.fetch()
    .catch(() => {});
  writeElsewhere(createAccount("1", "a.example"), createAccount("2", "b.example"));
  expect(isShown()).toBe(false);
  writeElsewhere(createAccount("2", "b.example"));
  expect(isShown()).toBe(true);

  // Keeps a real tab from opening and records the address.
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  document.querySelector<HTMLElement>(".toastify")?.click();
  expect(new URL(String(open.mock.calls[0]?.[0])).hash).toBe("#/login?instance=a.example");

  // The same account with a new token counts as signed in again.
  writeElsewhere(createAccount("1", "a.example", { accessToken: "new" }));
  await vi.waitUntil(() => !isShown());
});
