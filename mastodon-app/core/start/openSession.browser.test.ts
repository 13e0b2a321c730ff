import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { stubServer } from "../api/testServer.ts";
import { createAccount } from "../storage/testStorage.ts";
import { openSession } from "./openSession.ts";

const { href } = location;

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example"), createAccount("2", "a.example")]);
  Object.assign(sessionStorage, { currentAccount: "1", currentAccountInstance: "a.example" });
  stubServer(() => []);
});
afterEach(() => {
  history.replaceState(null, "", href);
  vi.unstubAllGlobals();
});

it.each([
  ["a link from elsewhere", "1", () => null],
  ["a stranger's page", "1", () => ({ location: { origin: "https://b.example" } })],
  ["a page of the client", "2", () => ({ location })],
])("an address that names an account, opened by %s, speaks for %s", async (_who, id, getOpener) => {
  vi.stubGlobal("opener", getOpener());
  history.replaceState(null, "", "?account=2&instance=a.example");
  await openSession();
  expect(sessionStorage.currentAccount).toBe(id);
});
