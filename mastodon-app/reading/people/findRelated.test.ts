/*
 * Checks that looking somebody up on a server never settles for a person who merely has a similar
 * name. The first table runs lookUpAccount with profile addresses, the second findRelated with an
 * account read from another server. Both replace storage and server with stubs, and compare ids,
 * since the same id means different people on different servers.
 */
import type { mastodon } from "masto";
import { expect, test, vi } from "vitest";
import { stubServer } from "../../core/api/testServer.ts";
import { createAccount, stubStorage } from "../../core/storage/testStorage.ts";
import { lookUpAccount } from "./lookUpAccount.ts";

test.each([
  ["by its address", "b.example/@ann", { acct: "ann@example", url: "https://b.example/@ann" }, true],
  ["by its handle", "b.example/@ann", { acct: "Ann@b.example", url: "https://b.example/users/1" }, true],
  [
    "by the page that a third server has of it",
    "c.example/@ann@b.example",
    { acct: "ann@b.example", url: "https://b.example/@ann" },
    true,
  ],
  [
    "somebody whose name ends alike",
    "b.example/@ann",
    { acct: "joann@b.example", url: "https://b.example/@joann" },
    false,
  ],
])("the address of a profile leads to nobody else: %s", async (_, address, answer, isFound) => {
  stubStorage();
  stubServer(({ url }) =>
    url.searchParams.get("q") === "@ann@b.example"
      ? { accounts: [{ id: "7", ...answer }], statuses: [], hashtags: [] }
      : null,
  );
  // A failed lookup throws; here it becomes undefined, so that "joann" can be compared like the
  // others.
  const found = await lookUpAccount(`https://${address}`, "a.example").catch(() => undefined);
  expect(found?.id).toBe(isFound ? "7" : undefined);
});

const ann = { id: "1", acct: "ann", username: "ann", url: "https://b.example/@ann" } as mastodon.v1.Account;
const known = { id: "70", acct: "ann@b.example", url: ann.url };

test.each([
  ["found by its handle", { ...known, url: "https://b.example/users/ann" }, "70"],
  [
    "found by its address, under the name that its server gives itself",
    { ...known, acct: "ann@example" },
    "70",
  ],
  ["somebody whose name begins alike", { ...known, acct: "ann@b.example.net", url: "" }, undefined],
  ["nobody", undefined, undefined],
])(
  "somebody of another server can be followed only as the user's own server knows them: %s",
  async (_, answer, id) => {
    // The accounts module and findRelated are imported afresh after this, so both share one new
    // module state and no account is left from an earlier case.
    vi.resetModules();
    stubStorage();
    const accounts = await import("../../core/storage/accounts.ts");
    // On the other server this id is Ann's.
    await accounts.saveAccount(createAccount("1", "a.example"));
    const { findRelated } = await import("./findRelated.ts");
    stubServer(({ url }) =>
      url.pathname.endsWith("/search")
        ? answer && { accounts: [answer], statuses: [], hashtags: [] }
        : [{ id: url.searchParams.get("id[]") }],
    );
    const { account, relationship, isSelf } = await findRelated(ann, "b.example");
    // The relationship stub echoes the id it was asked for, so "70" proves that the own server's
    // id was sent and not Ann's "1". isSelf stays false although the current user's id is "1" too.
    expect([account?.id, relationship?.id, isSelf]).toEqual([id, id, false]);
  },
);
