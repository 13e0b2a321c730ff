/*
 * Checks in a browser, with real storage, that clearing out loose files spares the picture of an
 * edit whose tab is gone. It runs once with media queries as they are and once with each of them
 * matching.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { getEditKey } from "../../core/state/unsentDrafts.ts";
import { db } from "../../core/storage/databases.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { unsentTexts } from "../../core/storage/unsentTexts.ts";
import { deleteLooseFiles } from "./draftFiles.ts";

it.each([
  ["a tab", false],
  ["an installed client", true],
])("keeps a picture for the edit of %s that a phone has ended, and no others", async (_name, isInstalled) => {
  if (isInstalled) vi.stubGlobal("matchMedia", () => ({ matches: true }));
  onTestFinished(async () => {
    vi.unstubAllGlobals();
    localStorage.clear();
    sessionStorage.clear();
    await db.draftFiles.clear();
  });
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  // The kept edit below names lighthouse; nothing names harbour, so that one has to go.
  const files = ["1@a.example#edit lighthouse", "1@a.example#sent harbour"];
  for (const file of files) await db.draftFiles.set(file, new ArrayBuffer(1));
  unsentTexts.setJSON(getEditKey("7"), { uid: "edit", mediaAttachments: [{ uid: "lighthouse" }] });
  // Drops what a tab keeps for itself, so the edit has to be found elsewhere.
  sessionStorage.clear();
  // This key begins neither file name, so being done with a draft is not what deletes harbour.
  await deleteLooseFiles("1@a.example#other");
  expect(await db.draftFiles.keys()).toEqual(files.slice(0, 1));
});
