import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { frames } from "../testKit.ts";
import { AskingSheet, DISCARD_CHANGES } from "./asking-sheet.ts";

class NoteSheet extends AskingSheet {
  protected readonly closingEvent = "note-sheet-closed";
  protected readonly discardQuestion = DISCARD_CHANGES;
  protected draw(): void {
    this.dialog.textContent = "Something typed";
  }
  protected _isDirty(): boolean {
    return true;
  }
}
customElements.define("note-sheet", NoteSheet);

const question = () => page.getByText(DISCARD_CHANGES.title);

beforeEach(() => scrollLocks.setContainerProvider(() => document.body));
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

function openSheet(): NoteSheet {
  const sheet = new NoteSheet();
  document.body.append(sheet);
  sheet.open();
  return sheet;
}
const pressEscape = ({ dialog }: NoteSheet) =>
  dialog.dispatchEvent(new Event("cancel", { cancelable: true }));

async function keepWriting(): Promise<void> {
  (page.getByRole("button", { name: "Cancel" }).element() as HTMLElement).click();
  await frames();
}

test("an Escape right after the question was answered asks again, however busy the page is", async () => {
  const sheet = openSheet();
  pressEscape(sheet);
  await expect.element(question()).toBeVisible();
  // On a busy page no timer comes to its turn before the next key does.
  vi.spyOn(window, "setTimeout").mockReturnValue(0 as never);
  await keepWriting();
  expect(question().query()).toBeNull();
  pressEscape(sheet);
  await frames();
  expect(question().query()).not.toBeNull();
});

test("an Escape that closes the question and the sheet at once brings the sheet back without a second question", async () => {
  const sheet = openSheet();
  pressEscape(sheet);
  await expect.element(question()).toBeVisible();
  document.querySelector<HTMLDialogElement>("dialog.confirm-modal")?.close();
  sheet.dialog.close();
  await vi.waitFor(() => expect(question().query()).toBeNull());
  await frames();
  expect([sheet.dialog.open, question().query()]).toEqual([true, null]);
});
