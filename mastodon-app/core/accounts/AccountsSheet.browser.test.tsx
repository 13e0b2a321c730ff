import { afterEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { stubServer } from "../api/testServer.ts";
import { clearPage, draw } from "../kit/testPage.tsx";
import { getAccounts } from "../storage/accounts.ts";
import { createAccount } from "../storage/testStorage.ts";
import { unsentTexts } from "../storage/unsentTexts.ts";
import { AccountsSheet } from "./AccountsSheet.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function logOutLast(): Promise<void> {
  draw(<AccountsSheet />);
  await page.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: "Log out…" }).click();
  await page.getByRole("menuitem", { name: /^Log out @/ }).click();
  await expect.element(page.getByText("Logged out")).toBeVisible();
}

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
    await logOutLast();
    expect(getAccounts()[1]?.accessToken).toBeUndefined();
    expect(unsubscribe).toHaveBeenCalledTimes(count);
  },
);

it("logging out leaves no copy of what the account was writing, and those of others", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example"), createAccount("2", "b.example")]);
  stubServer(() => ({}));
  unsentTexts.set("texts 1@a.example note 5", "Words of 1");
  unsentTexts.set("texts 2@b.example note 5", "Words of 2");
  await logOutLast();
  const kept = JSON.stringify({ ...localStorage });
  expect([kept.includes("Words of 1"), kept.includes("Words of 2")]).toEqual([true, false]);
});

it("ends a token as the client that got it, also when another one is registered there by now", async () => {
  const application = { client_id: "old", client_secret: "s" };
  localStorage.credentialApplications = JSON.stringify({
    "b.example": { client_id: "new", client_secret: "s" },
  });
  localStorage.accounts = JSON.stringify([
    createAccount("1", "a.example"),
    createAccount("2", "b.example", { application }),
  ]);
  const bodies: unknown[] = [];
  vi.stubGlobal("fetch", async (address: string | URL, init?: RequestInit) => {
    if (String(address).endsWith("/oauth/revoke")) bodies.push(init?.body);
    return Response.json({});
  });
  await logOutLast();
  expect(bodies).toEqual([expect.stringContaining("client_id=old&")]);
});

it("an account of which its server says nonsense can still be logged out", async () => {
  const damaged = createAccount("2", "b.example");
  Object.assign(damaged.info, { acct: 5, displayName: 5, avatarStatic: 5 });
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example"), damaged]);
  stubServer(() => ({}));
  await logOutLast();
  expect(getAccounts().map(({ accessToken }) => Boolean(accessToken))).toEqual([true, false]);
});
