/*
 * Checks in a real browser that custom elements get their tags, go on working inside a wrapper
 * that moves its children, and survive being moved themselves. The imports without names are there
 * for their side effect: each module registers its element, without which the tags in the
 * templates would be inert.
 */
import { html, render } from "lit-html";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import "../../styles/base.css";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { frames } from "../testKit.ts";
import "../posts/animated-button.ts";
import { ContextMenu } from "../menus/context-menu.ts";
import { Component } from "./component.ts";
import "../lists/infinite-scroll-container.ts";
import "../disclosures/moderation-warning.ts";
import "../controls/tab-bar.ts";
import "../controls/toggle-switch.ts";

scrollLocks.setContainerProvider(() => document.body);
afterEach(() => document.body.replaceChildren());

test("a tag follows from the class's name and is taken once", () => {
  // Records the message for the check below and keeps the expected error out of the test's output.
  const logError = vi.spyOn(console, "error").mockImplementation(() => {});
  class TestCardRow extends Component {}
  TestCardRow.register();
  expect(customElements.get("test-card-row")).toBe(TestCardRow);
  // A different class with the same `name`, so it leads to the same tag. The browser refuses a tag
  // that is taken, and `register` logs that error before throwing it on.
  const Second = { TestCardRow: class TestCardRow extends Component {} }.TestCardRow;
  expect(() => Second.register()).toThrow();
  expect(logError).toHaveBeenCalledWith("Could not register component test-card-row", expect.anything());
});

test("elements inside a wrapper work, and their owner's updates reach them there", async () => {
  await page.viewport(1280, 800);
  const [onChange, onTab, onLoadMore, onPress, onChoice] = Array.from({ length: 5 }, () => vi.fn());
  const root = document.body.appendChild(document.createElement("div"));
  // Drawn twice into the same root. The wrapper moves the children away after the first drawing,
  // so the second one shows whether lit-html still reaches the nodes that it remembers.
  const draw = (text: string) =>
    render(
      html`<moderation-warning label="Covered">
        <toggle-switch label="Sound" @change=${onChange}></toggle-switch>
        <tab-bar .tabs=${[{ value: "a", label: text }]} @tab-click=${onTab}></tab-bar>
        <animated-button @click=${onPress}>${text}</animated-button>
        <context-menu><context-menu-item @click=${onChoice}>${text}</context-menu-item></context-menu>
        <infinite-scroll-container @load-more=${onLoadMore}><p>${text}</p></infinite-scroll-container>
      </moderation-warning>`,
      root,
    );
  const query = <Found extends HTMLElement>(selector: string) => root.querySelector<Found>(selector)!;
  draw("before");
  await frames(4);
  // The covered content is hidden and has no box, so the end of the list can't come into view,
  // however many frames pass.
  expect(onLoadMore).not.toHaveBeenCalled();
  query(".top-bar").click();
  // Comes after the opening, so that the new text has to arrive in nodes which were moved and are
  // now shown.
  draw("after");
  // One holder of text for each kind of element that received `text`; the selector is passed along
  // as the message, so a failure tells which one stayed behind.
  for (const holder of [".tab-bar-button", "animated-button > button", "context-menu-item > button", "p"]) {
    expect(query(holder).textContent, holder).toBe("after");
  }
  query('[role="switch"]').click();
  query(".tab-bar-button").click();
  query("animated-button > button").click();
  query<ContextMenu>("context-menu").open(10, 10);
  query("context-menu-item > button").click();
  // Exactly one call each: a listener lost in the move would give none, and one answered twice
  // would give two.
  for (const listener of [onChange, onTab, onPress, onChoice]) expect(listener).toHaveBeenCalledOnce();
  // Waited for, as the list notices only some time after the opening that its end is in view.
  await vi.waitFor(() => expect(onLoadMore).toHaveBeenCalledOnce());
});

test("an element that is moved goes on working", async () => {
  const onLoadMore = vi.fn();
  const list = document.createElement("infinite-scroll-container");
  list.append("one", document.createElement("p"));
  list.addEventListener("load-more", onLoadMore);
  document.body.append(list);
  const [first, second] = [document.createElement("div"), document.createElement("div")];
  document.body.append(first, second);
  // Appending a node that already stands elsewhere moves it, so each of these two lines
  // disconnects the list and connects it again.
  first.append(list);
  second.append(list);
  // A second sentinel would mean that reconnecting had built the list's inner parts anew.
  expect(list.querySelectorAll(".infinite-scroll-sentinel")).toHaveLength(1);
  await vi.waitFor(() => expect(onLoadMore).toHaveBeenCalledOnce());

  const menu = new ContextMenu();
  first.append(menu);
  second.append(menu);
  // The menu too has been connected twice by now, and its dialog must still open.
  menu.open(0, 0);
  expect(menu.querySelector("dialog")?.open).toBe(true);
});
