/*
 * Opens plugin sheets, permission prompts and toasts in a real browser with the client's style
 * sheets, and looks at what the user could see and press. The open sheets and the record of plugin
 * uses outlive a single test. So each test starts with a fresh use of plugin "p" and ends with the
 * dialogs closed, and tests that depend on refusals take plugin ids of their own. Closing takes
 * time, which is why many expectations are tried until they hold.
 */
import "../../styles/plugin-bar.css";
import "../../styles/base.css";
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import {
  showPluginFetchPermissionModal,
  showPluginInstallPermissionsModal,
  showPluginUpdatePermissionsModal,
} from "../permissions/pluginPermissionModals.ts";
import { recordPluginUse } from "../pluginUses.ts";
import { PluginInstance } from "../sandbox/pluginInstance.ts";
import { hidePluginModal, showPluginModal, updatePluginModal } from "./pluginModals.ts";
import { PluginRenderer } from "./pluginRenderer.ts";
import { PluginStylesLoader } from "./pluginStylesLoader.ts";
import { showPluginToast } from "./pluginToasts.ts";

const pluginRenderer = new PluginRenderer({ handleNodeEvent: () => {} }, "p");
/**
 * Children go in as they are, so words have to be wrapped with `text` first.
 */
const el = (tag: string, ...children: unknown[]) => ({
  type: "element",
  tag,
  attrs: {},
  events: {},
  children,
});
const text = (value: string) => ({ type: "text", value });
/**
 * Plugin and modal id stay the same unless a test overrides them, so two calls speak of one sheet.
 */
const sheet = (content: string, title = "") => ({
  pluginRenderer,
  pluginId: "p",
  modalId: 0,
  title: el("b", ...(title ? [text(title)] : [])),
  content: el("section", text(content)),
});
const dialogs = () => [...document.querySelectorAll("dialog")];
const texts = () => dialogs().map((dialog) => dialog.querySelector(".plugin-modal-body")?.textContent);

// A sheet that the user closed in one test would otherwise keep this plugin's sheets away in the
// next.
beforeEach(() => recordPluginUse("p"));
afterEach(() => {
  for (const dialog of dialogs()) dialog.close();
});

test("a plugin's sheet is one, takes updates and tells of the user's closing only", async () => {
  const onDismiss = vi.fn();
  showPluginModal({ ...sheet("one", "Notes"), onDismiss });
  // The key "p:0" is taken by an open sheet, so this call changes nothing and "one" stays.
  showPluginModal(sheet("two"));
  await expect.element(page.getByRole("dialog", { name: "Notes" })).toBeVisible();
  expect(texts()).toEqual(["one"]);
  // The `section` is gone: a sheet takes the children out of the content's outer element.
  expect(document.querySelector(".plugin-modal-body")?.innerHTML).toBe("one");
  const [dialog] = dialogs();
  updatePluginModal(sheet("three"));
  expect(dialogs()).toEqual([dialog]);
  expect(texts()).toEqual(["three"]);

  // The old sheet is still on its way out when the next call comes, so that request waits with it
  // and opens once it has gone.
  hidePluginModal({ pluginId: "p", modalId: 0 });
  showPluginModal({ ...sheet("again"), onDismiss });
  await vi.waitFor(() => expect(texts()).toEqual(["again"]));
  expect(onDismiss).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  // The user's closing turned the plugin away, so it needs a new use before it may open another
  // sheet.
  recordPluginUse("p");
  showPluginModal(sheet("late"));
  // It holds whether the closed sheet is still leaving or has gone: the update goes into the
  // waiting request or into the new sheet.
  updatePluginModal(sheet("newest"));
  await vi.waitFor(() => expect(texts()).toEqual(["newest"]));
  // The one call comes from Escape. The sheet that `hidePluginModal` closed had the same callback
  // and added none.
  expect(onDismiss).toHaveBeenCalledOnce();
});

test("a sheet that the user has closed comes back only when asked for, and always says whose it is", async () => {
  const pluginId = "pest";
  const styles = new PluginStylesLoader();
  showPluginModal({ ...sheet("one"), pluginId, pluginName: "Pest" });
  const close = page.getByRole("button", { name: "Close" });
  // Each entry tries another way to lose the bar: hiding it, pushing the sheet past the window's
  // edge, moving it by transforms, or making it too tall and turning its order round.
  for (const css of [
    ".plugin-bar, .plugin-bar * { display: none !important } .plugin-frame { margin-top: -99px !important }",
    ".plugin-modal { inset: -45px 0 auto !important; margin: 0 auto !important }",
    ".plugin-modal { transform: translateY(-99vh) !important; translate: 0 -99vh !important }",
    ".plugin-modal { min-height: 300vh !important; flex-direction: column-reverse !important }",
  ]) {
    styles.mountSnippet(pluginId, 0, css);
    for (const width of [390, 1200]) {
      await page.viewport(width, 700);
      await expect.element(page.getByText("Plugin: Pest")).toBeVisible();
      await vi.waitFor(() => {
        const { x, y } = close.element().getBoundingClientRect();
        // Being visible is not enough, since something could lie on top. The topmost element at a
        // point 9 pixels inside the button has to be the button itself.
        expect(document.elementFromPoint(x + 9, y + 9)).toBe(close.element());
      });
    }
  }
  await userEvent.click(close);
  await vi.waitFor(() => expect(dialogs()).toHaveLength(0));
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const onDismiss = vi.fn();
  showPluginModal({ ...sheet("two"), pluginId, onDismiss });
  // The refusal and its warning come at once, but the plugin is told 500 ms later, within the
  // second for which `waitFor` tries by default.
  expect([dialogs().length, warn.mock.calls.length]).toEqual([0, 1]);
  // Else the plugin would take it for open, and its own button would do nothing.
  await vi.waitFor(() => expect(onDismiss).toHaveBeenCalledOnce());
  recordPluginUse(pluginId);
  showPluginModal({ ...sheet("three"), pluginId });
  expect(texts()).toEqual(["three"]);
  styles.unmount(pluginId);
});

test("what a plugin shows goes with it, and its next start can show it again", async () => {
  // An event target with two mocked methods serves as the worker, so no plugin code runs and the
  // call of `terminate` can be seen below.
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() });
  const handlers = { onRegister: () => null, onHostCall: () => {}, onFlood: () => {} };
  const plugin = new PluginInstance("p", { id: "p", name: "P", version: "1.0.0" }, worker, handlers);
  const onDismiss = vi.fn();
  showPluginModal({ ...sheet("old"), onDismiss });
  const showToast = (words: string) =>
    showPluginToast({
      pluginRenderer,
      pluginId: "p",
      toastId: 1,
      element: el("div", text(words)),
      timeout: 0,
    });
  showToast("old toast");
  // The new sheet and toast are asked for right after this, with the same ids, while the old ones
  // may still be leaving. Clearing up after the old run must not take them along.
  plugin.unload();
  showPluginModal(sheet("new"));
  showToast("new toast");
  await vi.waitFor(() => expect(texts()).toEqual(["new"]));
  // The bar's "Plugin: p" and the toast's own words are separate elements, so their text joins
  // without a space.
  await vi.waitFor(() =>
    expect([...document.querySelectorAll(".toast.active")].map((toast) => toast.textContent)).toEqual([
      "Plugin: pnew toast",
    ]),
  );
  expect(worker.terminate).toHaveBeenCalled();
  plugin.unload();
});

const allPermissions = {
  fetch: ["https://a.example/*", "https://*.b.example"],
  userFetch: true,
  actions: ["mute", "block"],
};

// `ask` is a function so that each prompt opens inside its own test and not while the table is
// built. A section is written as its title and list lines joined by " | "; one without a list is
// its title alone.
test.each<[name: string, ask: () => Promise<boolean>, intro: string, sections: string[]]>([
  [
    "install",
    () => showPluginInstallPermissionsModal({ pluginName: "Maps", permissions: allPermissions }),
    "Maps wants permission to:",
    [
      "Act on your account: | Mute and unmute accounts on your behalf | Block and unblock accounts on your behalf",
      "Send network requests to: | https://a.example/* | https://*.b.example",
      "Send network requests to user-specified domains",
    ],
  ],
  [
    "update",
    () =>
      showPluginUpdatePermissionsModal({
        pluginName: "Maps",
        pluginVersion: "1.2.0",
        newName: "Tavrel",
        permissionsDiff: { userFetch: true },
      }),
    "Maps v1.2.0 requests new permissions:",
    ["Go by another name: | Tavrel", "Send network requests to user-specified domains"],
  ],
  [
    "update without a version",
    () =>
      showPluginUpdatePermissionsModal({
        pluginName: null,
        pluginVersion: "",
        permissionsDiff: { actions: ["mute"] },
      }),
    "This plugin requests new permissions:",
    ["Act on your account: | Mute and unmute accounts on your behalf"],
  ],
])("the %s prompt says what the plugin wants", async (_name, ask, intro, sections) => {
  // The promise settles with the user's answer, so it is kept here and awaited after the prompt
  // has been read and closed.
  const answer = ask();
  const dialog = dialogs().at(-1);
  expect(dialog?.querySelector(".permission-prompt-intro")?.textContent).toBe(intro);
  const shown = [...(dialog?.querySelectorAll(".permission-prompt-section") ?? [])].map((section) =>
    [...section.querySelectorAll(".permission-prompt-section-title, li")]
      .map((line) => line.textContent)
      .join(" | "),
  );
  expect(shown).toEqual(sections);
  await userEvent.keyboard("{Escape}");
  expect(await answer).toBe(false);
});

test("a press that was meant for the plugin's own button doesn't allow anything", async () => {
  const answer = showPluginFetchPermissionModal({ pluginName: "P", origin: "https://evil.example/*" });
  const allow = page.getByRole("button", { name: "Allow" });
  // `click()` on the element doesn't wait for the button to be enabled, as `userEvent.click` does.
  // It lands the moment the prompt opens, like a press already under way.
  (allow.element() as HTMLButtonElement).click();
  expect(dialogs()[0]?.dataset.closing).toBeUndefined();
  await expect.element(allow).toBeEnabled();
  await userEvent.click(page.getByRole("button", { name: "Cancel" }));
  expect(await answer).toBe(false);
});

test("no plugin can hide or cover the question that the user is asked", async () => {
  const styles = new PluginStylesLoader();
  // One style is there before the question opens and the next one comes while it is open, as
  // either could hide it.
  styles.mountSnippet("p", 0, ".permission-prompt-sections, code { display: none !important }");
  const answer = showPluginFetchPermissionModal({ pluginName: "P", origin: "https://evil.example/*" });
  styles.mountSnippet("p", 1, "dialog { opacity: 0 !important }");
  const cover = {
    ...el("div", text("Nothing to see")),
    styles: { position: "fixed", inset: "0", width: "100vw", height: "100vh" },
  };
  showPluginToast({ pluginRenderer, pluginId: "p", toastId: 2, element: cover, timeout: 0 });
  // The open question holds plugin sheets back, so this one waits: one dialog is counted below,
  // and the sheet appears after the answer.
  showPluginModal(sheet("Win a prize"));
  // A toast takes two frames to show.
  for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame);

  const origin = page.getByText("https://evil.example/*");
  await expect.element(origin).toBeVisible();
  const { x, y, width, height } = origin.element().getBoundingClientRect();
  // The middle of the address has to be the topmost thing there, which fails if the toast that
  // fills the window lies over it.
  expect(document.elementFromPoint(x + width / 2, y + height / 2)).toBe(origin.element());
  expect(dialogs()).toHaveLength(1);
  await userEvent.click(page.getByRole("button", { name: "Allow" }));
  expect(await answer).toBe(true);
  await vi.waitFor(() => expect(texts()).toEqual(["Win a prize"]));
  styles.unmount("p");
});

test("no plugin opens more sheets than somebody closes with patience", async () => {
  const pluginId = "pile";
  vi.spyOn(console, "warn").mockReturnValue();
  // Fifty ids are fifty different sheets: 0 to 2 open, and 3 to 49 are refused.
  for (let modalId = 0; modalId < 50; modalId++) showPluginModal({ ...sheet("more"), pluginId, modalId });
  const countOpen = () => document.querySelectorAll(`dialog[data-plugin-id="${pluginId}"]`).length;
  expect(countOpen()).toBe(3);
  hidePluginModal({ pluginId, modalId: 0 });
  showPluginModal({ ...sheet("next"), pluginId, modalId: 50 });
  // A closing sheet no longer counts towards the limit, so number 50 is let in at once. For a
  // moment the page can hold four dialogs, until number 0 has gone.
  await vi.waitFor(() => expect(countOpen()).toBe(3));
  expect(texts()).toContain("next");
});
