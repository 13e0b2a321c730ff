/*
 * Runs three sheets against a server whose first write fails on the way back, though the change
 * counts as made. Each case draws a sheet, makes one change, and expects the sheet to behave as
 * after a success. Closing and alerts both land in the shared outcome list, so a wrong message
 * shows up as an extra entry there.
 */
import type { VNode } from "preact";
import { afterEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { AddRemoveListsSheet } from "./AddRemoveListsSheet.tsx";
import { EditProfileSheet } from "./EditProfileSheet.tsx";
import { PrivateNoteSheet } from "./PrivateNoteSheet.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
  localStorage.clear();
});

/** What the user sees of a change. */
let outcome: string[] = [];
const onClose = () => void outcome.push("closed");

async function save(label: string, button: string) {
  await page.getByLabelText(label).fill("Rows a boat");
  await page.getByRole("button", { name: button }).click();
  // Saving takes several requests, so the list is polled. An alert before the closing would make
  // it differ from ["closed"] for good.
  await expect.poll(() => outcome).toEqual(["closed"]);
}

// The sheets are given as functions, so that they are created only after the account, the client
// and the server stub are in place.
it.each<[string, () => VNode, () => Promise<void>]>([
  ["the profile", () => <EditProfileSheet onClose={onClose} />, () => save("Bio", "Save")],
  [
    "a note about somebody",
    () => <PrivateNoteSheet account={{ id: "2" }} onRelationshipChange={() => {}} onClose={onClose} />,
    () => save("Only visible to you", "Save & close"),
  ],
  [
    "a place on a list",
    () => <AddRemoveListsSheet accountID="2" onClose={onClose} />,
    async () => {
      await page.getByRole("button", { name: "Gulls" }).click();
      await expect.element(page.getByRole("button", { name: "Gulls", pressed: true })).toBeVisible();
      // This sheet stays open after a change, so success means a pressed button and no entry at
      // all.
      expect(outcome).toEqual([]);
    },
  ],
])("%s is not called unsaved when only the answer was lost", async (_name, createSheet, change) => {
  // The list is shared by all cases, and has to be emptied before each.
  outcome = [];
  vi.stubGlobal("alert", (text: string) => outcome.push(text));
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
  const list = { id: "7", title: "Gulls" };
  let writeCount = 0;
  stubServer(({ method, url }) => {
    // The counter rises only for requests other than GET. The first write is lost as a broken
    // connection would lose it; a second one gets through to the answers below.
    if (method !== "GET" && ++writeCount === 1) throw new TypeError("Failed to fetch");
    // Somebody can't be put on a list twice.
    if (method === "POST" && url.pathname.endsWith("/lists/7/accounts")) return null;
    // From the first write on, the account is on the list, although the sheet never got an answer.
    // Asking again is how the sheet can find out.
    if (url.pathname.endsWith("/accounts/2/lists")) return writeCount > 0 ? [list] : [];
    if (url.pathname.endsWith("/lists")) return [list];
    if (url.pathname.endsWith("/relationships")) return [{ id: "2", note: "" }];
    return { id: "1", display_name: "Oda", source: { note: "", fields: [] } };
  });
  draw(createSheet());
  await change();
});
