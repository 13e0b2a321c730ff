/*
 * Runs the modal base class in a real browser through a small subclass: results, ways of closing,
 * the scroll lock, the phone layout and a missing render. `open` works synchronously up to its
 * wait for "close", so the tests find the dialog right after calling it and await the promise only
 * for the end.
 */
import "../../styles/bottom-sheet.css";
import { html } from "lit-html";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { Modal, type ModalRenderContext } from "./modal.ts";

interface Props {
  question: string;
  isStubborn?: boolean;
}

class SaveModal extends Modal<Props, string> {
  /**
   * Holds back only Escape, backdrop and swipe; `dismiss` never asks it.
   */
  override canDismiss(): boolean {
    return !this.options.isStubborn;
  }
  override render({ dismiss, props }: ModalRenderContext<Props, string>): unknown {
    return html`<div class="modal-dialog-content" style="padding: 20px">
      <h2 class="modal-dialog-title">${props.question}</h2>
      <button @click=${() => void dismiss("save")}>Save</button>
    </div>`;
  }
}

const dialogs = () => [...document.querySelectorAll("dialog")];
const content = document.createElement("div");

beforeEach(async () => {
  await page.viewport(1280, 800);
  // Tall enough for the page to scroll to 900, which the test of the scroll lock needs.
  content.innerHTML = `<main style="height: 4000px"></main>`;
  document.body.append(content);
  scrollLocks.setContainerProvider(() => content);
});
afterEach(() => {
  // Closing lets a pending `open` run its cleanup, so that no scroll lock reaches the next test.
  for (const dialog of dialogs()) dialog.close();
  content.remove();
});

/**
 * Without coordinates the event lies at 0, 0, beside the centred sheet.
 */
const clickBackdrop = (dialog: HTMLDialogElement | undefined) =>
  dialog?.dispatchEvent(new MouseEvent("click", { bubbles: true }));

test("a button's value arrives once the dialog has left the page", async () => {
  const saved = SaveModal.open({ question: "Keep it?" });
  const [dialog] = dialogs();
  expect(dialog?.matches(":modal.bottom-sheet.text-modal")).toBe(true);
  await expect.element(page.getByRole("dialog", { name: "Keep it?" })).toBeVisible();
  await userEvent.click(page.getByRole("button", { name: "Save" }));
  await expect(saved).resolves.toBe("save");
  expect(dialogs()).toEqual([]);
});

test("a press on the content closes nothing, one on the backdrop does", async () => {
  const modal = new SaveModal({ question: "Keep it?" });
  const closed = modal.open();
  const [dialog] = dialogs();
  dialog?.querySelector("h2")?.click();
  expect(modal.closing).toBe(false);
  clickBackdrop(dialog);
  expect(modal.closing).toBe(true);
  await expect(closed).resolves.toBeUndefined();
});

test("Escape leaves a modal open that can't be dismissed now; its owner still can", async () => {
  const modal = new SaveModal({ question: "Keep it?", isStubborn: true });
  const closed = modal.open();
  await userEvent.keyboard("{Escape}");
  clickBackdrop(dialogs()[0]);
  expect(modal.closing).toBe(false);
  // The first dismissal fixes the result; the second returns without effect.
  void modal.dismiss("first");
  void modal.dismiss("second");
  await expect(closed).resolves.toBe("first");
});

test("the page stays frozen until the last of two modals has gone", async () => {
  window.scrollTo(0, 900);
  const [first, second] = [new SaveModal({ question: "1" }), new SaveModal({ question: "2" })];
  const [firstClosed, secondClosed] = [first.open(), second.open()];
  void first.dismiss();
  await firstClosed;
  // Still 0 with the first modal gone, since the second holds a lock of its own; 900 comes back
  // only after both are released.
  expect(window.scrollY).toBe(0);
  void second.dismiss();
  await secondClosed;
  expect(window.scrollY).toBe(900);
});

test("on a phone the sheet stands at the bottom edge and slides away before it closes", async () => {
  await page.viewport(390, 844);
  const modal = new SaveModal({ question: "Keep it?" });
  const closed = modal.open();
  const [dialog] = dialogs();
  await vi.waitFor(() => expect(dialog?.getBoundingClientRect().bottom).toBe(844));
  expect(dialog?.getBoundingClientRect().width).toBe(390);
  void modal.dismiss();
  // Dismissing only starts the way out here; the dialog closes once the animation is over.
  expect(dialog?.open).toBe(true);
  await closed;
  expect(dialog?.isConnected).toBe(false);
});

test("a class without content of its own shows nothing", async () => {
  class Empty extends Modal {}
  // The first drawing throws before the dialog is appended or the page locked, so nothing is left
  // to undo.
  await expect(Empty.open()).rejects.toThrow("Empty must implement render()");
  expect(dialogs()).toEqual([]);
  expect(document.body.style.position).toBe("");
});
