/*
 * Checks that ListTimeline drops a list from the stored ones when the server no longer has it,
 * while the other stored list stays.
 */
import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { getList, getLists } from "../../core/state/lists.ts";
import { store } from "../../core/storage/store.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { ListTimeline } from "./ListTimeline.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  localStorage.clear();
});

it("a list that another device has deleted is forgotten, so that nothing goes on naming it", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  const lists = ["7", "8"].map((id) => ({ id, title: `List ${id}` }));
  store.account.set("lists", { lists, updatedAt: Date.now() });
  stubServer(() => null);
  draw(<ListTimeline id="7" />);
  // The timeline's source waits for the removal before it passes the error on, so once this text
  // is there the stored lists can be read without further polling.
  await expect.poll(() => document.body.textContent).toContain("Unable to load posts.");
  expect(await getLists()).toMatchObject([{ id: "8" }]);
  await expect(getList("7")).rejects.toThrow();
});
