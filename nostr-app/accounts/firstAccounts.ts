import { clientService, indexedDbService, localStorageService } from "../services/singletons.ts";
import { type Accounts, createAccounts } from "./accounts.ts";

const create = (): Accounts =>
  createAccounts({
    client: clientService,
    database: indexedDbService,
    storage: localStorageService,
    channel: new BroadcastChannel("corvane:lists"),
  });

let begun: Accounts | undefined;

/** Logs in who was here last, so that the first drawing knows the account. The stored secrets must be there. */
export function beginAccounts(): Accounts {
  begun = create();
  begun.logIn();
  return begun;
}

/** The accounts for the page's provider. */
export function takeAccounts(): Accounts {
  const accounts = begun ?? create();
  begun = undefined;
  return accounts;
}
