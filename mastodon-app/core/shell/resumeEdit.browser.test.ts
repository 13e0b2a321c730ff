import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../api/clients.ts";
import { stubServer } from "../api/testServer.ts";
import { states } from "../state/states.ts";
import { getDraftLockName, getEditKey, getUnsentDraftKeys } from "../state/unsentDrafts.ts";
import { getCurrentAccountKey } from "../storage/accounts.ts";
import { db } from "../storage/databases.ts";
import { createAccount } from "../storage/testStorage.ts";
import { findDrafts } from "./offerDrafts.ts";
import { resumeEdit } from "./resumeEdit.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  states.showCompose = false;
  states.showDrafts = false;
  void db.drafts.clear();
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

it("an interrupted edit whose post was deleted on another device is found among the drafts", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  stubServer(() => null);
  vi.stubGlobal("alert", vi.fn());
  const mediaAttachments = [
    { uid: "old", id: "70", type: "image", url: "https://a.example/old.png" },
    { uid: "new", id: null, type: "image/png", size: 9 },
  ];
  const text = { uid: "u", status: "Words of an evening", seen: [{ status: "Words" }], mediaAttachments };
  sessionStorage.setItem(getEditKey("7"), JSON.stringify(text));
  await resumeEdit();
  expect(await getUnsentDraftKeys()).toEqual(["1@a.example#u"]);
  expect(await db.drafts.get("1@a.example#u")).toMatchObject({
    draftStatus: { status: "Words of an evening", mediaAttachments: [{ uid: "new" }] },
  });
  expect(states).toMatchObject({ showDrafts: true, showCompose: false });
  expect(sessionStorage.getItem(getEditKey("7"))).toBeNull();
});

it("drafts are found also when the database of a busy device first doesn't answer", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  vi.spyOn(db.drafts, "keys")
    .mockRejectedValueOnce(new Error("The database doesn't answer"))
    .mockResolvedValue(["1@a.example#u"]);
  vi.useFakeTimers();
  const finding = findDrafts();
  await vi.advanceTimersByTimeAsync(5000);
  await finding;
  expect(states.showDrafts).toBe(true);
});
