import type { NostrEvent } from "nostr-tools/core";
import { onTestFinished, vi } from "vitest";
import { getTestRelay } from "../../practice/nostr/testRelay.ts";
import { createTestClient } from "../services/client/testClient.ts";
import {
  createLocalStorageService,
  type LocalStorageService,
} from "../services/settings/localStorageService.ts";
import { createTestDevice, type TestDevice } from "../services/settings/testStorage.ts";
import { type Accounts, createAccounts } from "./accounts.ts";
import { eventually } from "./eventually.ts";

export interface TestAccountsOptions {
  /** The default relays; an ordinary one, unless given. */
  relays?: { url: string }[];
  device?: TestDevice;
  /** In place of one that writes to the device. */
  storage?: LocalStorageService;
  /** Leads to the device's other tabs; without one there are none. */
  channel?: BroadcastChannel;
  /** Called when the first login has ended, while the page's code is still on its way. */
  bringPage?: (accounts: Accounts) => Promise<void>;
  /** Whether the first login has ended when this resolves. */
  isWaiting?: boolean;
}

/** Accounts on a device of their own, as after a start of the client. They end with the test. */
export async function startTestAccounts({
  relays = [getTestRelay("accounts")],
  device = createTestDevice(),
  storage = createLocalStorageService(device),
  channel = new BroadcastChannel(crypto.randomUUID()),
  bringPage,
  isWaiting = true,
}: TestAccountsOptions = {}) {
  const { client, database } = createTestClient(relays);
  await storage.hydrate();
  const addDeletedEvent = vi.fn((_event: NostrEvent) => {});
  const accounts = createAccounts({ client, database, storage, channel });
  const untilLoggedIn = () =>
    eventually(() => {
      if (!accounts.session.get().isInitialized) throw new Error("The first login has not ended");
    });
  if (bringPage) {
    accounts.logIn();
    await untilLoggedIn();
    await bringPage(accounts);
  }
  const stop = accounts.start(addDeletedEvent);
  onTestFinished(stop);
  if (isWaiting) await untilLoggedIn();
  return { ...accounts, stop, client, database, storage, device, addDeletedEvent };
}
