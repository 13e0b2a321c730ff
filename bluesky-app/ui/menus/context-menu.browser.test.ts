/*
 * Runs the menu in a real browser with its style sheets, since placing, scrolling and focus depend
 * on true layout. Each test renders a menu into a shared root, opens it and checks the dialog, the
 * scroll lock or the clicks that get through to the root. Closing takes time, so those checks
 * wait, while release on removal is checked at once.
 */
import { html, render } from "lit-html";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { ContextMenu } from "./context-menu.ts";

const root = document.createElement("div");
const onClickBehind = vi.fn();
root.addEventListener("click", onClickBehind);

function makeMenu(contents: unknown = "") {
  render(html`<context-menu>${contents}</context-menu>`, root);
  const menu = root.querySelector<ContextMenu>("context-menu")!;
  return { menu, dialog: menu.querySelector("dialog")! };
}

beforeEach(async () => {
  // Some tests shrink the window, and the places expected below count on 1280 by 800.
  await page.viewport(1280, 800);
  document.body.replaceChildren(root);
  scrollLocks.setContainerProvider(() => root);
});
afterEach(() => {
  // Takes the menu out of the page, which also releases a scroll lock that a failed test left
  // behind.
  render("", root);
  onClickBehind.mockClear();
});

// The first menu is pushed back to 1280 - 200 - 8 = 1072 and 800 - 300 - 8 = 492. The last is
// larger than the window, and the margin of 8 at the left and top wins.
test.each([
  { size: [200, 300], at: [1200, 700], place: [1072, 492] },
  { size: [200, 300], at: [100, 90], place: [100, 90] },
  { size: [200, 300], at: [-5, 2], place: [8, 8] },
  { size: [1400, 900], at: [500, 500], place: [8, 8] },
])("a menu of $size opened at $at stands at $place", ({ size: [width, height], at: [x, y], place }) => {
  const { menu, dialog } = makeMenu();
  // Room kept for a scroll bar would make the page narrower than the 1280 that the table assumes.
  document.documentElement.style.scrollbarGutter = "auto";
  dialog.style.cssText = `width: ${width}px; height: ${height}px; min-width: 0; max-width: none; max-height: none`;
  menu.open(x!, y!);
  const { left, top } = dialog.getBoundingClientRect();
  // Put back before the check, so that a failure doesn't carry over into later tests.
  document.documentElement.style.scrollbarGutter = "";
  expect([left, top]).toEqual(place);
});

test("a choice acts, closes the menu and stays in it; a disabled one does nothing at all", async () => {
  const [choose, chooseDisabled] = [vi.fn(), vi.fn()];
  const { menu, dialog } = makeMenu(
    html`<context-menu-item @click=${choose}>Copy</context-menu-item>
      <context-menu-item disabled @click=${chooseDisabled}>Quote</context-menu-item>`,
  );
  menu.open(20, 20);
  const [enabled, disabled] = menu.querySelectorAll<HTMLElement>("context-menu-item");
  disabled!.click();
  // A click may land on the item or on the label inside its disabled button; neither may reach the
  // owner or close the menu.
  disabled!.querySelector("span")?.click();
  expect(chooseDisabled).not.toHaveBeenCalled();
  expect(dialog.open).toBe(true);
  enabled!.querySelector("button")!.click();
  expect(choose).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(dialog.open).toBe(false));
  expect(onClickBehind).not.toHaveBeenCalled();
});

test.each([390, 1280])(
  "at %i px Escape and the backdrop close it, and the page moves again",
  async (width) => {
    await page.viewport(width, 800);
    const { menu, dialog } = makeMenu(html`<context-menu-item>Copy</context-menu-item>`);
    for (const close of [() => userEvent.keyboard("{Escape}"), () => dialog.click()]) {
      menu.open(20, 20);
      // Opening twice must not take a second lock, or the single close below would leave the page
      // fixed.
      menu.open(30, 30);
      expect(document.body.style.position).toBe("fixed");
      await close();
      await vi.waitFor(() => expect(dialog.open).toBe(false));
      await vi.waitFor(() => expect(document.body.style.position).toBe(""));
      expect(menu.scrollLock).toBeNull();
    }
  },
);

test("a long menu scrolls in a low window; none of its groups hides a choice", async () => {
  await page.viewport(390, 300);
  const items = Array.from({ length: 8 }, () => html`<context-menu-item>Choice</context-menu-item>`);
  const { menu } = makeMenu(html`<context-menu-item-group>${items}</context-menu-item-group>`);
  menu.open(20, 20);
  const group = menu.querySelector("context-menu-item-group")!;
  // Equal heights mean that the group isn't squeezed; the scrolling is left to the body around it.
  expect(group.clientHeight).toBe(group.scrollHeight);
});

test("a menu does not outlive the layout that it was placed in", async () => {
  const { menu, dialog } = makeMenu(html`<context-menu-item>Copy</context-menu-item>`);
  menu.open(1000, 20);
  await page.viewport(390, 800);
  await vi.waitFor(() => expect(dialog.open).toBe(false));
});

test("a menu that leaves the page while it is open lets the page go", () => {
  const { menu } = makeMenu();
  menu.open(20, 20);
  menu.remove();
  // No wait here: the lock is released while the element is being removed.
  expect(document.body.style.position).toBe("");
});

test("items that are added later take the place of the first ones; markers of the templates don't", async () => {
  const menu = new ContextMenu();
  menu.innerHTML = "<context-menu-item>Old</context-menu-item>";
  document.body.append(menu);
  menu.append(document.createComment("marker"), " ");
  // Mutation observers report in a microtask that was queued before this one, so the menu has seen
  // the change afterwards.
  await Promise.resolve();
  expect(menu.querySelector(".context-menu-body")?.textContent).toBe("Old");
  const item = document.createElement("context-menu-item");
  item.textContent = "New";
  menu.append(item);
  await Promise.resolve();
  // Trimmed because the marker and the space from before move into the body along with the new
  // item.
  expect(menu.querySelector(".context-menu-body")?.textContent?.trim()).toBe("New");
});
