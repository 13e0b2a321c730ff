import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Account } from "./account.ts";
import { ENCRYPTED_SECRETS_KEY } from "./encryptedSecrets.ts";
import { createLocalStorageService } from "./localStorageService.ts";
import { readCurrentPointer } from "./readStoredJson.ts";
import { tabStore } from "./tabStore.ts";

const anna: Account = { pubkey: "a".repeat(64), signerType: "nsec", nsec: "nsec1anna" };
const ben: Account = { pubkey: "b".repeat(64), signerType: "nsec", nsec: "nsec1ben" };

/** A page of the same origin: what it writes reaches this one as another tab's change. */
let otherTab: Window;

beforeEach(() => {
  localStorage.clear();
  const frame = document.createElement("iframe");
  document.body.append(frame);
  if (!frame.contentWindow) throw new Error("No frame");
  otherTab = frame.contentWindow;
});
afterEach(() => {
  otherTab.frameElement?.remove();
});

async function start() {
  const service = createLocalStorageService();
  await service.hydrate();
  return service;
}

function deleteKeys(): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase("corvane-keys");
    request.onsuccess = () => resolve();
    request.onerror = () => reject(request.error);
  });
}

test("secrets outlive a reload, encrypted; without the browser's key one signs in anew", async () => {
  const askToKeep = vi.spyOn(navigator.storage, "persist").mockResolvedValue(false);
  const first = await start();
  expect(askToKeep).not.toHaveBeenCalled();
  first.addAccount(anna);
  await first.secretsSaved();
  expect(askToKeep).toHaveBeenCalledOnce();
  askToKeep.mockRestore();
  expect(JSON.stringify({ ...localStorage })).not.toContain("nsec1anna");
  expect((await start()).getAccounts()).toEqual([anna]);

  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  await deleteKeys();
  const second = await start();
  expect(second.getAccountNsec(anna.pubkey)).toBeUndefined();
  second.addAccount(ben);
  await second.secretsSaved();
  log.mockRestore();
  expect((await start()).getAccountNsec(ben.pubkey)).toBe("nsec1ben");
});

test("tabs that start at the same moment read each other's secrets", async () => {
  await deleteKeys();
  const [first, second] = await Promise.all([start(), start()]);
  first.addAccount(anna);
  second.addAccount(ben);
  await Promise.all([first.secretsSaved(), second.secretsSaved()]);
  expect((await start()).getAccounts()).toEqual([anna, ben]);
});

test("another tab's changes of accounts, lists and secrets arrive and are announced", async () => {
  const service = await start();
  service.addAccount(anna);
  service.addAccount(ben);
  service.switchAccount(anna);
  await service.secretsSaved();
  const listener = vi.fn();
  const stop = service.listenChanges(listener);

  otherTab.localStorage.setItem("mutedWords", '["spoiler"]');
  await vi.waitFor(() => expect(listener).toHaveBeenCalledWith("mutedWords"));
  expect(service.getMutedWords()).toEqual(["spoiler"]);

  // Signed out there: this tab must not go on as Anna.
  otherTab.localStorage.setItem("accounts", JSON.stringify([{ pubkey: ben.pubkey, signerType: "nsec" }]));
  await vi.waitFor(() => expect(listener).toHaveBeenCalledWith("accounts"));
  expect(service.getCurrentAccount()).toBeNull();

  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  otherTab.localStorage.setItem(ENCRYPTED_SECRETS_KEY, "unreadable");
  await vi.waitFor(() => expect(log).toHaveBeenCalled());
  log.mockRestore();
  expect(service.getAccountNsec(ben.pubkey)).toBe("nsec1ben");
  stop();
});

test("a tab that is loaded again keeps its account, whoever was chosen in another one meanwhile", async () => {
  const load = () => createLocalStorageService({ tab: tabStore });
  const openNewTab = () => createLocalStorageService();
  const listStarts = () =>
    [load().getCurrentAccount(), readCurrentPointer(), openNewTab().getCurrentAccount()].map(
      (account) => account?.pubkey,
    );
  const first = load();
  first.addAccount(anna);
  first.addAccount(ben);
  first.switchAccount(anna);
  openNewTab().switchAccount(ben);
  expect(listStarts()).toEqual([anna.pubkey, anna.pubkey, ben.pubkey]);
  // A start logs in who was logged in.
  load().switchAccount(anna);
  expect(listStarts()).toEqual([anna.pubkey, anna.pubkey, ben.pubkey]);
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("nsec1");

  openNewTab().removeAccount(anna);
  expect(listStarts()).toEqual([ben.pubkey, ben.pubkey, ben.pubkey]);
});
