import type { mastodon } from "masto";
import { vi } from "vitest";
import type { AccountRecord } from "./accounts.ts";

/** The platform's storage, as far as the client needs it. */
export class MemoryStorage {
  texts = new Map<string, string>();
  getItem = (key: string) => this.texts.get(key) ?? null;
  setItem = (key: string, text: string) => void this.texts.set(key, text);
  removeItem = (key: string) => void this.texts.delete(key);
}

/** Gives a test without a browser an empty storage and the lock around its accounts. */
export function stubStorage() {
  const localStorage = new MemoryStorage();
  let queue = Promise.resolve<unknown>(undefined);
  vi.stubGlobal("localStorage", localStorage);
  vi.stubGlobal("sessionStorage", new MemoryStorage());
  vi.stubGlobal("navigator", {
    locks: {
      request(_name: string, work: () => unknown) {
        queue = queue.then(work);
        return queue;
      },
    },
  });
  return { localStorage, lock: () => queue };
}

export function createAccount(
  id: string,
  instanceURL: string,
  more: Partial<AccountRecord> = {},
): AccountRecord {
  const username = `user${id}`;
  const info = { id, username, acct: username, displayName: `User ${id}` } as mastodon.v1.AccountCredentials;
  return { info, instanceURL, accessToken: `token-${id}-${instanceURL}`, createdAt: 1, ...more };
}
