import "../../styles/base.css";
import "../../styles/bottom-sheet.css";
import "../../styles/buttons.css";
import "../../styles/form-dialog.css";
import "../../styles/post-composer.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { EmojiPickerDialog, placePicker } from "../text-input/emoji-picker-dialog.ts";
import { ImageAltTextDialog } from "./image-alt-text-dialog.ts";

beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
});
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

const viewport = { width: 400, height: 700 };
const size = { width: 300, height: 400 };
test.each([
  ["above", { top: 600, bottom: 640, left: 20 }, { top: 192, left: 20 }],
  ["below an anchor near the top", { top: 100, bottom: 140, left: 20 }, { top: 148, left: 20 }],
  ["at the bottom edge when there is no room", { top: 300, bottom: 340, left: 20 }, { top: 292, left: 20 }],
  ["away from the right edge", { top: 600, bottom: 640, left: 350 }, { top: 192, left: 92 }],
])("the emoji stand %s", (_name, anchor, place) => {
  expect(placePicker({ anchor, size, viewport })).toEqual(place);
});
test("emoji larger than the screen keep to its first corner", () => {
  const anchor = { top: 100, bottom: 140, left: 50 };
  expect(placePicker({ anchor, size, viewport: { width: 200, height: 200 } })).toEqual({ top: 8, left: 8 });
});

test("the picker gives every chosen emoji, asks no foreign server, and Escape closes it", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
  const asked = vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response("[]"));
  const dialog = new EmojiPickerDialog();
  document.body.append(dialog);
  const chosen: string[] = [];
  dialog.addEventListener("select", (event) => chosen.push((event as CustomEvent).detail.emoji));
  dialog.open();
  dialog.open();
  const pickers = document.querySelectorAll("emoji-picker");
  expect([pickers.length, dialog.isOpen]).toEqual([1, true]);
  pickers[0]?.dispatchEvent(new CustomEvent("emoji-click", { detail: { unicode: "👋🏽" } }) as never);
  expect([chosen, dialog.isOpen]).toEqual([["👋🏽"], true]);
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  expect(asked.mock.calls.map(([url]) => url)).toEqual(asked.mock.calls.map(() => "/emoji-data/en.json"));
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(dialog.isOpen).toBe(false));
  expect(document.querySelector("emoji-picker")).toBeNull();
});

test("an alt text is counted as people count, saved as typed, and outlives marking it beyond the edge", async () => {
  const dialog = Object.assign(new ImageAltTextDialog(), { value: "👩‍👩‍👧".repeat(2001) });
  document.body.append(dialog);
  dialog.open();
  const save = page.getByRole("button", { name: "Save" });
  await expect.element(page.getByText("-1")).toBeVisible();
  await expect.element(save).toBeDisabled();
  dialog.value = `${"👩‍👩‍👧".repeat(1999)} `;
  await expect.element(page.getByText("0", { exact: true })).toBeVisible();
  dialog.value = " Two cats ";
  const field = dialog.querySelector("textarea");
  field?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  dialog.dialog.click();
  const saved = new Promise((resolve) => {
    dialog.addEventListener("alt-text-saved", (event) => resolve((event as CustomEvent).detail.altText));
  });
  const closed = new Promise((resolve) => dialog.addEventListener("alt-text-dialog-closed", resolve));
  await userEvent.click(save);
  expect(await saved).toBe(" Two cats ");
  await closed;
});

test("a description in Hindi, whose letters count with their vowel signs, is taken whole", async () => {
  const dialog = new ImageAltTextDialog();
  document.body.append(dialog);
  dialog.open();
  const text = "की".repeat(2000);
  dialog.querySelector("textarea")?.focus();
  document.execCommand("insertText", false, text);
  expect(dialog.value).toBe(text);
  await expect.element(page.getByRole("button", { name: "Save" })).toBeEnabled();
});

test("however often Escape is pressed, a typed alt text stays until it is discarded", async () => {
  const dialog = new ImageAltTextDialog();
  document.body.append(dialog);
  dialog.open();
  const closed = new Promise((resolve) => dialog.addEventListener("alt-text-dialog-closed", resolve));
  const question = page.getByText("Discard changes?");
  await userEvent.fill(page.getByRole("textbox"), "Two cats");
  for (let press = 0; press < 6; press++) {
    await userEvent.keyboard("{Escape}");
    await new Promise((resolve) => setTimeout(resolve, 60));
  }
  await vi.waitFor(async () => {
    if (!question.query()) await userEvent.keyboard("{Escape}");
    expect(question.query()).not.toBeNull();
  });
  expect([dialog.dialog.open, dialog.value]).toEqual([true, "Two cats"]);
  await userEvent.click(page.getByRole("button", { name: "Discard" }));
  await closed;
});
