import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { clearPage, draw, find } from "../../kit/testPage.tsx";
import { states } from "../../state/states.ts";
import { createAccount } from "../../storage/testStorage.ts";
import { listenUncovered } from "../../util/uncoverPage.ts";
import { SearchCommand } from "./SearchCommand.tsx";

const onClose = vi.fn();
const isOpen = () => !find("#search-command-container").hidden;
const press = (init: KeyboardEventInit, target: Element = document.body) =>
  act(async () => {
    target.dispatchEvent(new KeyboardEvent("keydown", { bubbles: true, cancelable: true, ...init }));
    target.dispatchEvent(new KeyboardEvent("keyup", { bubbles: true, ...init }));
  });

beforeEach(() => {
  onClose.mockClear();
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
});
afterEach(() => {
  clearPage();
  location.hash = "#/";
});

const SLASH = { key: "/", code: "Slash" };
/** The same key in German */
const DASH = { key: "-", code: "Slash" };

it.each([
  ["#/", SLASH, true],
  ["#/", DASH, true],
  ["#/", { key: ".", code: "Slash" }, false],
  ["#/", { ...DASH, ctrlKey: true }, false],
  ["#/search", SLASH, true],
  ["#/search", DASH, false],
  ["#/yip", SLASH, false],
  ["#/yip?year=2025", SLASH, false],
  ["#/a.example/t/yippee", SLASH, true],
])("on %s the key %o opens it: %s", async (hash, key, expected) => {
  location.hash = hash;
  draw(<SearchCommand onClose={onClose} />);
  await press(key);
  expect(isOpen()).toBe(expected);
});

it("takes a text along, gives the keyboard back with Escape, and goes with the page under it", async () => {
  location.hash = "#/";
  draw(<SearchCommand onClose={onClose} />);
  await act(async () => {
    states.showSearchCommand = { query: "gulls" };
  });
  const field = find<HTMLInputElement>("#search-command-container input");
  await expect.poll(() => [field.value, document.activeElement === field]).toEqual(["gulls", true]);
  // Safari's, of an input method that has just taken back its word
  await press({ key: "Escape", code: "Escape", keyCode: 229 }, field);
  expect(isOpen()).toBe(true);
  await press({ key: "Escape", code: "Escape" }, field);
  expect([isOpen(), onClose.mock.calls.length]).toEqual([false, 1]);

  await press(SLASH);
  expect(isOpen()).toBe(true);
  await act(async () => {
    location.hash = "#/b";
  });
  await expect.poll(isOpen).toBe(false);
});

it.each([
  ["the tab for accounts", "#/search?q=ann&type=accounts"],
  ["the search page of another server", "#/b.example/search?q=ann"],
])("looks for somebody's posts also on %s", async (_where, hash) => {
  location.hash = hash;
  draw(<SearchCommand onClose={onClose} />);
  await act(async () => {
    states.showSearchCommand = { query: "from:ann " };
  });
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => location.hash).toBe("#/search?q=from%3Aann");
  // Asked for again, the results are under her sheet.
  const leave = vi.fn();
  onTestFinished(listenUncovered(leave));
  await act(async () => {
    states.showSearchCommand = { query: "from:ann " };
  });
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(leave).toHaveBeenCalled();
});

it("follows a suggestion however long the press takes", async () => {
  location.hash = "#/";
  draw(<SearchCommand onClose={onClose} />);
  await press(SLASH);
  const field = page.getByRole("combobox");
  await field.fill("gulls");
  await userEvent.keyboard("{ArrowDown}");
  const marked = page.getByRole("option", { selected: true });
  await expect.element(field).toHaveAttribute("aria-activedescendant", marked.element().id);
  await userEvent.click(page.getByText("Posts with gulls"), { delay: 300 });
  await expect.poll(() => location.hash).toBe("#/search?q=gulls&type=statuses");
});
