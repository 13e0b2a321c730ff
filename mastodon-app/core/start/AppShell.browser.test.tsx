import "../../styles/base.css";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { stubServer } from "../api/testServer.ts";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { provideComposer } from "../shell/LazyCompose.tsx";
import { Home } from "../shell/shortcuts/Home.tsx";
import { hideAllModals, states } from "../state/states.ts";
import { createAccount } from "../storage/testStorage.ts";
import { AppShell } from "./AppShell.tsx";
import { holdEarlyKeys, releaseEarlyKeys } from "./earlyKeys.ts";
import { provideScreens } from "./screens.ts";

provideComposer(async () => () => <textarea aria-label="Text" />);
provideScreens({
  Home,
  Following: () => <main id="home-page" class="deck-container" tabIndex={-1} />,
  HttpRoute: () => <main id="looked-up" class="deck-container" tabIndex={-1} />,
});

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  stubServer(() => []);
  document.body.innerHTML = '<div id="modal-container"></div>';
});
afterEach(() => {
  states.composerState.minimized = false;
  hideAllModals();
  clearPage();
  location.hash = "#/";
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it("keeps what is being written while an address is looked up", async () => {
  location.hash = "#/nowhere";
  draw(<AppShell />);
  await expect.poll(() => document.querySelector("#compose-button")).not.toBeNull();
  await userEvent.keyboard("c");
  await page.getByLabelText("Text").fill("half a thought");
  states.composerState.minimized = true;
  location.hash = "#/https://b.example/@ann/1";
  await expect.poll(() => document.querySelector("#looked-up")).not.toBeNull();
  expect(find<HTMLTextAreaElement>("textarea").value).toBe("half a thought");
});

it("a part that can't be drawn beside the pages costs nobody the others", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  provideScreens({
    RoutedNotificationHandler() {
      throw new Error("No such notification");
    },
  });
  onTestFinished(() => provideScreens({ RoutedNotificationHandler: undefined }));
  draw(<AppShell />);
  await expect.poll(() => document.querySelector("#compose-button")).not.toBeNull();
  await userEvent.keyboard("c");
  await expect.element(page.getByLabelText("Text")).toBeVisible();
});

it("gives the keyboard to a page that comes late", async () => {
  const server = Promise.withResolvers<unknown[]>();
  stubServer(() => server.promise);
  draw(<AppShell />);
  // Whatever looks for a page at the start has given up by then.
  await new Promise((resolve) => setTimeout(resolve, 300));
  server.resolve([]);
  await expect.poll(() => document.activeElement?.id).toBe("home-page");
});

it("shows the home timeline where no shortcut makes a column", async () => {
  location.hash = "#/";
  draw(<AppShell />);
  await expect.poll(() => document.querySelector("#home-page")).not.toBeNull();
  states.settings.shortcutsViewMode = "multi-column";
  states.shortcuts = [{ type: "following" }];
  await expect.poll(() => document.querySelector("#columns")).not.toBeNull();
  states.shortcuts = [{ type: "list" }, { type: "search" }];
  await expect.poll(() => document.querySelector("#columns")).toBeNull();
  expect(find("#home-page").checkVisibility()).toBe(true);
});

it("presses early keys again for those who come late, not for a page that has heard them", () => {
  const press = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  holdEarlyKeys();
  for (const key of ["l", "x", "g", "b", "j", "Backspace", "c"]) press(key);
  const heard: string[] = [];
  const hear = ({ key }: KeyboardEvent) => heard.push(key);
  document.addEventListener("keydown", hear);
  releaseEarlyKeys();
  document.removeEventListener("keydown", hear);
  expect(heard).toEqual(["g", "b", "c"]);
});

it("what is typed behind an early '/' comes into the search field, and opens nothing else", async () => {
  holdEarlyKeys();
  await userEvent.keyboard("/cas{Backspace}t 2");
  draw(<AppShell />);
  await expect.poll(() => find<HTMLInputElement>("#search-command-container input").value).toBe("cat 2");
  expect(document.querySelector("textarea")).toBeNull();
});
