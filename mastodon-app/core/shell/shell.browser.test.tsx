import "../../styles/base.css";
import type { mastodon } from "masto";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { stubServer } from "../api/testServer.ts";
import { coverLowerSheets } from "../kit/sheets/sheetStack.ts";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { LoggedInProvider } from "../start/loggedIn.ts";
import { type ComposeProps, provideSheets } from "../start/sheets.ts";
import { hideAllModals, type States, states } from "../state/states.ts";
import { createAccount } from "../storage/testStorage.ts";
import { ComposeButton } from "./ComposeButton.tsx";
import { provideComposer } from "./LazyCompose.tsx";
import { Modals } from "./Modals.tsx";
import { GKeyShortcuts } from "./navigation/GKeyShortcuts.tsx";
import { NavMenu } from "./navigation/NavMenu.tsx";
import { showUnsentDrafts } from "./offerDrafts.ts";
import { showCompose } from "./openComposer.ts";
import { SearchForm } from "./search/SearchForm.tsx";
import { Shortcuts } from "./shortcuts/Shortcuts.tsx";

let isComposerBroken = false;
let closeComposer: ComposeProps["onClose"] = () => {};
provideComposer(async () => ({ onClose }) => {
  if (isComposerBroken) throw new Error("a browser without graphemes");
  closeComposer = onClose;
  return <textarea aria-label="Text" />;
});
let closeReport = () => {};
provideSheets({
  MediaModal: () => <p id="picture">A picture</p>,
  AccountSheet: ({ account }) => <p class="sheet" id={String(account)} />,
  GenericAccountsSheet: () => <p class="sheet" id="people" />,
  ReportModal({ onClose }) {
    closeReport = onClose;
    return <p>A report</p>;
  },
});

const change = (changes: Partial<States>) =>
  act(async () => {
    Object.assign(states, changes);
    // The store tells its readers a moment later.
    await Promise.resolve();
  });

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  stubServer(() => []);
  location.hash = "#/";
  document.body.innerHTML =
    '<main class="deck-container" tabindex="-1"></main><div id="modal-container"></div>';
  draw(
    <LoggedInProvider value>
      <ComposeButton />
      <Shortcuts />
      <GKeyShortcuts />
      <SearchForm />
      <Modals />
    </LoggedInProvider>,
  );
});

afterEach(async () => {
  await change({ composerState: {}, shortcuts: [] });
  hideAllModals();
  clearPage();
  vi.unstubAllGlobals();
});

describe("sheets", () => {
  it("that were opened later lie on top, whatever they show", async () => {
    await change({ showShortcutsSettings: true });
    await change({ showAccounts: true });
    const listSheets = () => [...document.querySelectorAll("#modal-container .sheet")].map(({ id }) => id);
    // Their code comes first.
    await expect.poll(listSheets).toEqual(["shortcuts-settings-container", "accounts-container"]);
    hideAllModals();
    await change({ showAccount: "ann" });
    await change({ showGenericAccounts: { heading: "Followers" } });
    await change({ showAccount: "ben" });
    expect(listSheets()).toEqual(["people", "ben"]);
  });

  it("go with their page when they only show something, and stay when something can be typed", async () => {
    await change({ showMediaModal: { mediaAttachments: [] }, showSettings: true });
    expect(document.querySelector("#picture")).not.toBeNull();
    location.hash = "#/b";
    await expect.poll(() => states.showMediaModal).toBe(false);
    expect(states.showSettings).toBe(true);
  });

  it("are not closed by the late answer of one that was open before", async () => {
    const account = { id: "2", acct: "ann" } as mastodon.v1.Account;
    await change({ showReportModal: { account } });
    const closeFirst = closeReport;
    await change({ showReportModal: false });
    await change({ showReportModal: { account } });
    closeFirst();
    expect(states.showReportModal).toBeTruthy();
    closeReport();
    expect(states.showReportModal).toBe(false);
  });
});

it("a minimised post lets the keys work, is never replaced, and comes back with its text", async () => {
  await userEvent.keyboard("c");
  await page.getByLabelText("Text").fill("half a thought");
  await change({ composerState: { minimized: true } });
  find(".deck-container").focus();
  await userEvent.keyboard("gn");
  expect(location.hash).toBe("#/notifications");
  showCompose({ draftStatus: { status: "another" } });
  expect(states.showCompose).toBe(true);
  await userEvent.keyboard("c");
  await expect.poll(() => states.composerState.minimized).toBe(false);
  await expect.element(page.getByLabelText("Text")).toHaveValue("half a thought");
});

it("drafts of another day don't cover what somebody has begun to write", async () => {
  await userEvent.keyboard("c");
  await page.getByLabelText("Text").fill("half");
  showUnsentDrafts();
  await expect.element(page.getByText("Unsent drafts")).toBeVisible();
  expect(states.showDrafts).toBe(false);
});

it("a post with an unreadable date can be continued", async () => {
  stubServer(() => [{ id: "1", created_at: "soon", content: "<p>Low tide</p>", media_attachments: [] }]);
  find("#compose-button").dispatchEvent(new MouseEvent("contextmenu", { bubbles: true }));
  await page.getByRole("menuitem", { name: "Add to thread" }).click();
  await expect.element(page.getByRole("menuitem", { name: "Low tide" })).toBeVisible();
});

it("a composer that can't be drawn can be closed", async () => {
  vi.spyOn(console, "error").mockReturnValue(undefined);
  isComposerBroken = true;
  await userEvent.keyboard("c");
  await page.getByRole("button", { name: "Close" }).click();
  isComposerBroken = false;
  expect(states.showCompose).toBe(false);
});

it.each([
  ["the next one", () => userEvent.keyboard("c")],
  ["a sheet of the page's own", async () => onTestFinished(coverLowerSheets(document.createElement("div")))],
])("that a post was published is not said over %s", async (_name, openSheet) => {
  const outcome = page.getByText("Post published. Check it out.");
  await userEvent.keyboard("c");
  await expect.element(page.getByLabelText("Text")).toBeVisible();
  await act(() => closeComposer({ newStatus: { id: "1" } as mastodon.v1.Status }));
  await expect.element(outcome).toBeVisible();
  await openSheet();
  await expect.element(outcome).not.toBeInTheDocument();
});

describe("shortcuts", () => {
  it("are shown and can be removed also when an import was damaged", async () => {
    const [likes, bookmarks] = [{ type: "favourites" }, { type: "bookmarks" }];
    await change({ shortcuts: [null, { type: "constructor" }, { type: "hashtag" }, likes, bookmarks] });
    expect(find("#shortcuts-button")).toBeTruthy();
    await change({ showShortcutsSettings: true });
    const rows = () => page.getByRole("button", { name: "Edit" });
    expect(rows().elements()).toHaveLength(3);
    await rows().nth(2).click();
    await page.getByRole("button", { name: "Remove" }).click();
    await expect.poll(() => states.shortcuts.at(-1)).toEqual(likes);
    expect(states.shortcuts).toHaveLength(4);
  });

  it("open by their numbers, also out of the menu that shows these", async () => {
    await change({ shortcuts: [{ type: "favourites" }, { type: "bookmarks" }] });
    await page.getByRole("button", { name: "Shortcuts" }).click();
    await expect.element(page.getByRole("menuitem", { name: "Bookmarks" })).toBeVisible();
    await userEvent.keyboard("2");
    await expect.poll(() => location.hash).toBe("#/b");
    await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  });

  const [likes, bookmarks, lists] = [{ type: "favourites" }, { type: "bookmarks" }, { type: "list", id: "" }];
  it.each([
    ["Save", "moved", [lists, likes, bookmarks], [lists, likes, bookmarks]],
    ["Remove", "moved", [lists, likes, bookmarks], [likes, bookmarks]],
    ["Save", "removed", [likes, bookmarks], [likes, bookmarks, lists]],
    ["Remove", "removed", [likes, bookmarks], [likes, bookmarks]],
  ])('"%s" means no other than the one that another tab has %s', async (button, _change, now, after) => {
    await change({ shortcuts: [likes, bookmarks, lists], showShortcutsSettings: true });
    await page.getByRole("button", { name: "Edit" }).nth(2).click();
    await change({ shortcuts: now });
    await page.getByRole("button", { name: button }).click();
    await expect.poll(() => states.shortcuts).toEqual(after);
  });

  it("say that their list is gone", async () => {
    stubServer(() => new Response('{"error":"Record not found"}', { status: 404 }));
    await change({ shortcuts: [{ type: "list", id: "78" }], showShortcutsSettings: true });
    await expect.element(page.getByText("Deleted list")).toBeVisible();
  });

  it("go down step by step with one key, and up again", async () => {
    const types = () => states.shortcuts.map((shortcut) => shortcut?.type);
    await change({ shortcuts: [{ type: "favourites" }, { type: "bookmarks" }, { type: "trending" }] });
    await change({ showShortcutsSettings: true });
    const down = page.getByRole("button", { name: "Move down" }).first();
    await expect.element(down).toBeVisible();
    down.element().focus();
    for (const order of ["bookmarks favourites trending", "bookmarks trending favourites"]) {
      await userEvent.keyboard("{Enter}");
      await expect.poll(() => types().join(" ")).toBe(order);
      await expect.poll(() => document.activeElement?.closest("li")?.textContent).toContain("Likes");
    }
    await userEvent.keyboard("{Enter}");
    await expect.poll(() => types().join(" ")).toBe("bookmarks favourites trending");
  });

  it("leave the last entry of the menu free on a phone", async () => {
    await page.viewport(390, 600);
    onTestFinished(() => page.viewport(1280, 800));
    draw([<NavMenu key="menu" />, <Shortcuts key="shortcuts" />]);
    await change({ shortcuts: [{ type: "favourites" }, { type: "bookmarks" }] });
    await page.getByRole("button", { name: "Menu" }).click();
    const last = page.getByRole("menuitem", { name: "Settings…" });
    await expect.element(last).toBeVisible();
    const icon = last.element().querySelector(".icon");
    icon?.scrollIntoView();
    const { x = 0, y = 0 } = icon?.getBoundingClientRect() ?? {};
    expect(last.element().contains(document.elementFromPoint(x + 5, y + 5))).toBe(true);
  });

  it.each([
    ["with", "?replies=1"],
    ["without", ""],
  ])("lead to the top of the profile when it is open already %s answers", async (_how, search) => {
    await change({ shortcuts: [{ type: "profile" }] });
    states.settings.shortcutsViewMode = "tab-menu-bar";
    onTestFinished(() => {
      states.settings.shortcutsViewMode = null;
    });
    location.hash = `/a.example/a/1${search}`;
    const profile = find("main");
    profile.id = "account-statuses-page";
    profile.style.cssText = "height: 100px; overflow: auto";
    profile.innerHTML = '<p style="height: 1000px">Posts</p>';
    profile.scrollTop = 500;
    await page.getByRole("link", { name: "Profile" }).click();
    await expect.poll(() => profile.scrollTop).toBe(0);
  });

  it("take hashtags with their sign", async () => {
    await change({ showShortcutsSettings: true });
    await page.getByRole("button", { name: "Add shortcut…" }).click();
    await page.getByLabelText("Timeline").selectOptions("hashtag");
    await page.getByLabelText("#", { exact: true }).fill("#cats #dogs");
    await page.getByRole("button", { name: "Add", exact: true }).click();
    await expect
      .poll(() => states.shortcuts)
      .toEqual([{ type: "hashtag", hashtag: "cats dogs", instance: "" }]);
  });

  it("that the server keeps aren't replaced with none", async () => {
    states.settings.shortcutSettingsCloudImportExport = true;
    await change({ showShortcutsSettings: true });
    await page.getByRole("button", { name: "Import/export" }).click();
    await expect.element(page.getByRole("button", { name: "Sync to server" })).toBeDisabled();
    // Nor is anybody left waiting for those that it doesn't keep.
    stubServer(() => [{ id: "1", note: "" }]);
    await page.getByRole("button", { name: "Download shortcuts from server" }).click();
    await expect.element(page.getByText("No new shortcuts to import")).toBeVisible();
    states.settings.shortcutSettingsCloudImportExport = false;
  });

  it("keep their list while nobody knows its name", async () => {
    await change({ shortcuts: [{ type: "list", id: "77" }], showShortcutsSettings: true });
    await page.getByRole("button", { name: "Edit" }).click();
    await page.getByRole("button", { name: "Save" }).click();
    await expect.poll(() => document.querySelector("#shortcut-settings-form")).toBeNull();
    expect(states.shortcuts).toEqual([{ type: "list", id: "77" }]);
  });
});

it("an emptied search field leaves the page below alone", async () => {
  location.hash = "#/a.example/t/search?media=1";
  const field = page.getByRole("combobox");
  await field.fill("moss");
  await field.clear();
  find("input[type=search]").dispatchEvent(new Event("search", { bubbles: true }));
  expect(location.hash).toBe("#/a.example/t/search?media=1");
});
