/*
 * Checks where the focus goes when a menu is replaced by another or opens a dialog of its own.
 * Both tests start from a focused button and expect to end there, because a dialog gives the focus
 * back to what had it when it opened.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { menuItemTemplate, openContextMenu } from "./menus.ts";

test("a menu that takes the place of another ends it like any, and leads back to the button behind both", async () => {
  scrollLocks.setContainerProvider(() => document.body);
  document.body.innerHTML = "<button>More</button>";
  const button = document.querySelector("button");
  button?.focus();
  const open = () =>
    openContextMenu({ x: 10, y: 10 }, menuItemTemplate({ icon: "", label: "Copy", onClick() {} }));
  const onClose = vi.fn();
  open().querySelector("dialog")?.addEventListener("close", onClose);
  // Closes the first menu before showing its own, so the button has the focus again and is what
  // the second one returns to.
  const menu = open();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect([...document.querySelectorAll("context-menu")]).toEqual([menu]));
  await menu.close();
  expect(document.activeElement).toBe(button);
});

test("a question that was chosen by key leads back to the button behind the menu", async () => {
  scrollLocks.setContainerProvider(() => document.body);
  document.body.innerHTML = "<button>More</button><dialog><button>Cancel</button></dialog>";
  const button = document.querySelector("button");
  const question = document.querySelector("dialog");
  button?.focus();
  openContextMenu(
    { x: 10, y: 10 },
    menuItemTemplate({ icon: "", label: "Block account", onClick: () => question?.showModal() }),
  );
  // Enter counts as a click without a pointer, so the menu closes before the question opens;
  // otherwise the question would lead back into the removed menu.
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(document.querySelector("context-menu")).toBeNull());
  question?.close();
  expect(document.activeElement).toBe(button);
});
