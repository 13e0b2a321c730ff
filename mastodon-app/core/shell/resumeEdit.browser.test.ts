import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../api/clients.ts";
import { stubServer } from "../api/testServer.ts";
import { states } from "../state/states.ts";
import { getDraftLockName, getEditKey } from "../state/unsentDrafts.ts";
import { getCurrentAccountKey } from "../storage/accounts.ts";
import { createAccount } from "../storage/testStorage.ts";
import { resumeEdit } from "./resumeEdit.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  states.showCompose = false;
  sessionStorage.clear();
  localStorage.clear();
});

it("a copy of a tab never brings back an edit that the other one has gone on with", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  stubServer(() => ({ id: "7", account: { id: "1", acct: "oda" } }));
  sessionStorage.setItem(getEditKey("7"), JSON.stringify({ uid: "u", status: "Half a sent" }));
  await navigator.locks.request(getDraftLockName(`${getCurrentAccountKey()}#u`), resumeEdit);
  await resumeEdit();
  expect(states.showCompose).toBe(false);

  sessionStorage.setItem(getEditKey("7"), JSON.stringify({ uid: "u", status: "Half a sent" }));
  await resumeEdit();
  expect(states.showCompose).toMatchObject({ editStatus: { id: "7" } });
});
