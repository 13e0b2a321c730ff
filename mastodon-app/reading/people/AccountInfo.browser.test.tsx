import type { mastodon } from "masto";
import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { clearEntries } from "../../core/state/entries.ts";
import { states } from "../../core/state/states.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { AccountInfo } from "./AccountInfo.tsx";

const OWN = "a.example";
const ann = { id: "2", acct: "ann", username: "ann", url: "https://a.example/@ann", note: "<p>Old</p>" };
const counts = { followersCount: 1, followingCount: 1, statusesCount: 0 };
const createCopy = (more: object) => ({ ...ann, ...counts, ...more }) as mastodon.v1.Account;

afterEach(() => {
  clearPage();
  clearEntries(states.accounts);
  vi.unstubAllGlobals();
});

it.each([
  ["an older post", 2, "New"],
  ["a later one of the same day", 4, "Old"],
])("of a known profile and that of %s the newer one is shown and kept", (_, statusesCount, shown) => {
  localStorage.accounts = JSON.stringify([createAccount("1", OWN)]);
  initClient({ instance: OWN, accessToken: `token-1-${OWN}` });
  stubServer(() => []);
  states.accounts[ann.id] = createCopy({ note: "<p>New</p>", statusesCount: 3 });
  draw(<AccountInfo account={createCopy({ statusesCount })} instance={OWN} />);
  expect(find(".note").textContent).toBe(shown);
  expect(states.accounts[ann.id]?.note).toContain(shown);
});
