import { afterEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { stubServer } from "../api/testServer.ts";
import { clearPage, draw } from "../kit/testPage.tsx";
import { getAccounts } from "../storage/accounts.ts";
import { createAccount } from "../storage/testStorage.ts";
import { AccountsSheet } from "./AccountsSheet.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it.each([
  ["nobody else uses that server", "AQID", "a.example", 1],
  ["another account there may be the one that gets them", "AQID", "b.example", 0],
  ["they come from another server", "BAUG", "a.example", 0],
])(
  "logging out without a network ends push notifications, unless they aren't its own: %s",
  async (...row) => {
    const [, vapidKey, otherServer, count] = row;
    localStorage.accounts = JSON.stringify([
      createAccount("1", otherServer),
      createAccount("2", "b.example", { vapidKey }),
    ]);
    stubServer(() => Promise.reject(new TypeError("Failed to fetch")));
    const unsubscribe = vi.fn(async () => true);
    const subscription = { options: { applicationServerKey: new Uint8Array([1, 2, 3]).buffer }, unsubscribe };
    const registration = { pushManager: { getSubscription: async () => subscription } };
    vi.spyOn(navigator.serviceWorker, "getRegistration").mockResolvedValue(
      registration as unknown as ServiceWorkerRegistration,
    );
    draw(<AccountsSheet />);
    await page.getByRole("button", { name: "More" }).last().click();
    await page.getByRole("menuitem", { name: "Log out…" }).click();
    await page.getByRole("menuitem", { name: /^Log out @/ }).click();
    await expect.element(page.getByText("Logged out")).toBeVisible();
    expect(getAccounts()[1]?.accessToken).toBeUndefined();
    expect(unsubscribe).toHaveBeenCalledTimes(count);
  },
);
