/*
 * Checks in a real browser how a dialog is closed and how its scroll area is put back. Each test
 * gets a fresh modal dialog with an input and a button; afterwards real timers come back and the
 * dialog is removed. Exit motion is given by inline transitions, so the tests need no style sheet
 * for it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeWithAnimation, resetScrollOnBlur } from "./dialogHelpers.ts";

let dialog: HTMLDialogElement;

beforeEach(() => {
  dialog = document.createElement("dialog");
  dialog.innerHTML = `<input><button>Choose</button>`;
  document.body.append(dialog);
  dialog.showModal();
});
afterEach(() => {
  vi.useRealTimers();
  dialog.remove();
});

test("a dialog without exit motion is closed in the same turn", async () => {
  // An async function runs up to its first await within the call, and without motion none comes
  // before `close()`, so the dialog is shut before the promise is looked at.
  void closeWithAnimation(dialog);
  expect(dialog.open).toBe(false);
});

test("the exit motion is played to its end, once, and takes no input", async () => {
  const onClose = vi.fn();
  dialog.addEventListener("close", onClose);
  dialog.style.transition = "opacity 60ms";
  const closed = closeWithAnimation(dialog);
  dialog.style.opacity = "0";
  await closeWithAnimation(dialog);
  expect([dialog.open, dialog.inert, dialog.dataset.closing]).toEqual([true, true, ""]);
  // An end that bubbles up from the button has another target than the dialog, and mustn't cut the
  // dialog's own motion short.
  dialog.querySelector("button")?.dispatchEvent(new TransitionEvent("transitionend", { bubbles: true }));
  expect(dialog.open).toBe(true);
  await closed;
  expect([dialog.open, dialog.inert, dialog.dataset.closing]).toEqual([false, false, undefined]);
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledTimes(1));
});

test("a motion whose end is never reported holds the dialog for 400 ms at most", async () => {
  dialog.style.transition = "opacity 10s";
  vi.useFakeTimers();
  const closed = closeWithAnimation(dialog);
  await vi.advanceTimersByTimeAsync(399);
  expect(dialog.open).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  await closed;
  expect(dialog.open).toBe(false);
});

test("the scroll area goes back when the keyboard is closed, not when a press takes the focus", () => {
  const area = document.createElement("div");
  area.style.cssText = "height: 50px; overflow: auto";
  area.innerHTML = `<div style="height: 500px"></div>`;
  dialog.append(area);
  resetScrollOnBlur(dialog, area);
  const [input, button] = [dialog.querySelector("input"), dialog.querySelector("button")];

  area.scrollTop = 200;
  input?.focus();
  button?.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
  button?.focus();
  expect(area.scrollTop).toBe(200);
  button?.dispatchEvent(new MouseEvent("mouseup", { bubbles: true }));
  // The press is over by now; this blur is passed over because a button is no text field.
  button?.blur();
  expect(area.scrollTop).toBe(200);

  input?.focus();
  input?.blur();
  expect(area.scrollTop).toBe(0);
});
