/*
 * Checks when a click or key press on a block-wide link opens its address, and when it must leave
 * the event to something inside. The router is replaced by a mock, so an opened page shows as a
 * call of go with the path.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Router } from "../../core/router.ts";
import "./container-link.ts";

const go = vi.fn(async () => {});
const query = <Found extends HTMLElement>(selector: string) => document.querySelector<Found>(selector)!;

beforeEach(() => {
  window.router = { go } as unknown as Router;
  go.mockClear();
  // A selection left by an earlier test inside the block would keep clicks from opening it.
  document.getSelection()?.removeAllRanges();
  // The b and i elements make clicks land below the control itself, so the search through
  // ancestors is tested too.
  document.body.innerHTML = `<container-link href="/post"><p>Some text</p><a href="#inner"><b>link</b></a>
    <button type="button"><i>button</i></button><span role="button">act</span><input /><div contenteditable>edit</div>
    <em>cancelled</em></container-link>`;
  // Runs before the block's own listener, because the event bubbles outwards.
  query("em").addEventListener("click", (event) => event.preventDefault());
});

test.each([
  ["p", true],
  ["container-link", true],
  ["a b", false],
  ["button i", false],
  ["span", false],
  ["input", false],
  ["[contenteditable]", false],
  ["em", false],
])("a click on %s opens the block's page: %s", (selector, isOpened) => {
  query(selector).click();
  expect(go.mock.calls).toEqual(isOpened ? [["/post"]] : []);
});

test("selecting text inside it does not open it; a selection elsewhere does not matter", () => {
  document.getSelection()?.selectAllChildren(query("p"));
  query("p").click();
  expect(go).not.toHaveBeenCalled();
  const outside = document.body.appendChild(document.createElement("p"));
  outside.textContent = "elsewhere";
  // Replaces the selection inside the block with one outside it.
  document.getSelection()?.selectAllChildren(outside);
  query("p").click();
  expect(go).toHaveBeenCalledOnce();
});

test("Enter opens what has the focus, and nothing else", async () => {
  const link = query("container-link");
  expect(link.role ?? link.getAttribute("role")).toBe("link");
  await userEvent.tab();
  expect(document.activeElement).toBe(link);
  await userEvent.keyboard("{Enter}");
  expect(go).toHaveBeenCalledExactlyOnceWith("/post");
  query("a").focus();
  await userEvent.keyboard("{Enter}");
  // Still the one call from before: the inner link took this Enter, and the browser followed it to
  // #inner.
  expect(go).toHaveBeenCalledOnce();
  expect(window.location.hash).toBe("#inner");
});

test("another site opens beside the client", () => {
  // Mocked so that no real tab opens.
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  query("container-link").setAttribute("href", "https://example.com/post");
  query("p").click();
  expect(open).toHaveBeenCalledExactlyOnceWith("https://example.com/post", "_blank", "noopener");
  expect(go).not.toHaveBeenCalled();
});

test("without an address a click is left alone", () => {
  query("container-link").removeAttribute("href");
  // It must be cancelable, since dispatchEvent returns false only when a listener has prevented
  // such an event.
  const click = new MouseEvent("click", { bubbles: true, cancelable: true });
  expect(query("p").dispatchEvent(click)).toBe(true);
  expect(go).not.toHaveBeenCalled();
});
