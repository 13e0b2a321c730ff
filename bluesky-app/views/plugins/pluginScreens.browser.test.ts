/*
 * Runs the plugin views in a real document against a fake service whose state is held in signals.
 * A test makes its own service, fills the signals, mounts a view with show, and then changes
 * signals or clicks and reads the text, the toasts or the focus. Drawing takes place in later
 * frames, so the helpers wait for frames before they return, and vi.waitFor covers what may take
 * longer. Roots and toasts share one body, which is emptied after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Signal } from "../../core/signals.ts";
import { createOutage, createRefusal } from "../../dataLayer/requests/fixture.ts";
import type { CommunityPlugin } from "../../plugins/catalogue/pluginListings.ts";
import type { SettingTab } from "../../plugins/contributions/contributions.ts";
import {
  PermissionsDeclinedError,
  type PluginInfo,
  type PluginService,
} from "../../plugins/pluginService.ts";
import { frames } from "../../ui/testKit.ts";
import type { Screen, ScreenCall } from "../../viewContext.ts";
import { communityPluginListingView } from "./communityPluginListing.view.ts";
import { communityPluginsView } from "./communityPlugins.view.ts";
import { installedPluginsView } from "./installedPlugins.view.ts";
import { pluginPageView } from "./pluginPage.view.ts";
import { pluginSettingsView } from "./pluginSettings.view.ts";

/**
 * An enabled plugin without settings, named after its id; members are spread last and so win over
 * these defaults.
 */
const plugin = (id: string, members: Partial<PluginInfo> = {}): PluginInfo => ({
  id,
  name: id,
  description: undefined,
  version: "1.0.0",
  author: undefined,
  enabled: true,
  hasSettings: false,
  hasSystemSettings: false,
  ...members,
});

/**
 * The signals are returned beside the methods that read them, so a test can change what a method
 * answers while a view is on screen. The vi.fn members can be told to fail or hang for one call,
 * after which they go back to the answer given here.
 */
function createService() {
  // Serves under two names below, so that one set reaches readers of $pluginsInfo and of
  // $installedPlugins alike.
  const $pluginsInfo = new Signal.State<PluginInfo[]>([]);
  const $availableUpdates = new Signal.State<Map<string, string> | null>(null);
  const $registryListings = new Signal.State<CommunityPlugin[] | null>(null);
  const $status = new Signal.State<{ loading: boolean; error: unknown }>({ loading: false, error: null });
  const $origins = new Signal.State<string[]>([]);
  const $tab = new Signal.State<SettingTab | null>(null);
  return {
    $preferences: new Signal.State<object | null>({}),
    $pluginsInfo,
    $installedPlugins: $pluginsInfo,
    $availableUpdates,
    $registryListings,
    $status,
    $origins,
    $tab,
    $settingTabs: { get: () => $tab.get() },
    // Takes no notice of the id: one status stands for all plugins of the service, as one tab does
    // in $settingTabs.
    getPluginLoadStatus: () => $status.get(),
    isLeftOut: () => false,
    // No test here gives the plugin a page, so pluginPageView gets as far as "Page not found." at
    // best.
    getPage: (): unknown => null,
    permissionsManager: {
      getUserGrantedFetchOrigins: () => $origins.get(),
      // filter yields a new array instead of changing the one held, so the signal is set to a
      // different value and its readers run again.
      revokeUserGrantedFetchOrigin: async (_id: string, origin: string) =>
        $origins.set($origins.get().filter((other) => other !== origin)),
    },
    loadEnabledPlugins: vi.fn(async () => {}),
    loadRegistryListings: vi.fn(async () => {}),
    getLiveManifest: vi.fn(async () => ({ version: "1.2.0" })),
    getReadme: vi.fn(async (): Promise<string | null> => "# Read me"),
    updatePlugin: vi.fn(async (): Promise<unknown> => ({ updated: true, version: "1.1.0" })),
    enablePlugin: vi.fn(async () => {}),
    disablePlugin: vi.fn(async () => {}),
    installPlugin: vi.fn(async () => {}),
    checkForUpdates: vi.fn(async () => new Map<string, string>()),
  };
}

/**
 * Mounts a view the way a page would be, and resolves once its first frames have passed. The ids
 * default to "p" and "page", so a test that wants its plugin found names it "p".
 */
async function show(
  view: Screen,
  service: ReturnType<typeof createService>,
  params = {},
): Promise<HTMLElement> {
  // Each call adds a root of its own, so two screens can stand side by side on the same service.
  const root = document.createElement("div");
  document.body.append(root);
  // Only these members exist, which is why the casts are needed: a view that reads anything else
  // of the context finds undefined.
  await view({
    root,
    params: { pluginId: "p", pageId: "page", ...params },
    layout: null,
    context: {
      isAuthenticated: true,
      auth: { requireAuth: async () => ({}) },
      dataLayer: { derived: { $preferences: service.$preferences } },
      pluginService: service as unknown as PluginService,
    },
  } as unknown as ScreenCall);
  // Sent by hand because the view is called directly here, and after the await, so that listeners
  // the view has added by then hear it.
  root.dispatchEvent(new CustomEvent("page-show", { detail: { scrollY: 0, action: "advance" } }));
  await frames();
  return root;
}
/**
 * Searches the whole document, as toasts are not looked for inside a view's root; the order is
 * that of the document.
 */
const toasts = () => [...document.querySelectorAll(".toast")].map(({ textContent }) => textContent?.trim());
/**
 * Clicks the first match, and does nothing when there is none. A wrong selector therefore shows up
 * in the expectation that follows, not here.
 */
const click = async (root: ParentNode, selector: string) => {
  root.querySelector<HTMLElement>(selector)?.click();
  await frames();
};

// void matters: Vitest would take a function returned from beforeEach as a cleanup to call, and a
// spy is a function.
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));
afterEach(async () => {
  // A toast is shown a frame after it was asked for.
  await frames();
  // Comes after the wait, or a late toast would land in the emptied body and be counted by the
  // next test.
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

test("an installed plugin is updated and switched on from its row, and its failure keeps it off", async () => {
  const service = createService();
  service.$pluginsInfo.set([
    plugin("a", { hasSettings: true }),
    plugin("b__LOCAL", { enabled: false, hasSystemSettings: true }),
  ]);
  service.$availableUpdates.set(new Map([["a", "1.1.0"]]));
  const root = await show(installedPluginsView, service);
  expect(root.querySelector('[aria-label="Settings for a"]')).not.toBeNull();
  // Having system settings is not enough for the link while the plugin is switched off.
  expect(root.querySelector('[aria-label="Settings for b__LOCAL"]')).toBeNull();
  expect(root.querySelectorAll("a.plugin-info")).toHaveLength(1);

  // Replaced by the promise's own resolve as soon as the view calls updatePlugin, which lets the
  // test hold the row in its busy state.
  let end: (result: unknown) => void = () => {};
  service.updatePlugin.mockImplementationOnce(() => new Promise((resolve) => (end = resolve)));
  await click(root, ".primary-button");
  expect(root.querySelector<HTMLElement>('[data-plugin-id="a"]')?.inert).toBe(true);
  end({ updated: true, version: "1.1.0" });
  await frames();
  expect(root.querySelector<HTMLElement>('[data-plugin-id="a"]')?.inert).toBe(false);
  // The fake leaves $availableUpdates as it was, so the button is still there for a second click.
  // This time the user declines, and the exact list of toasts below proves that nothing is said
  // about it.
  service.updatePlugin.mockRejectedValueOnce(new PermissionsDeclinedError());
  await click(root, ".primary-button");

  service.enablePlugin.mockRejectedValueOnce(new Error("Timed out"));
  await click(root, '[data-plugin-id="b__LOCAL"] [role="switch"]');
  service.disablePlugin.mockRejectedValueOnce(new Error("no"));
  await click(root, '[data-plugin-id="a"] [role="switch"]');
  // Four actions, three toasts: the update that worked, the failed start and the failed switching
  // off.
  const told = ["Updated a to v1.1.0", "Error when loading b__LOCAL - Timed out", "Failed to disable a"];
  await vi.waitFor(() => expect(toasts()).toEqual(told));
});

test("a row that was busy gives the focus back to its control", async () => {
  const service = createService();
  service.$pluginsInfo.set([plugin("a")]);
  const root = await show(installedPluginsView, service);
  let end = () => {};
  service.disablePlugin.mockImplementationOnce(() => new Promise((resolve) => (end = resolve)));
  const toggle = root.querySelector<HTMLElement>('[role="switch"]');
  toggle?.focus();
  await click(root, '[role="switch"]');
  // The busy row gives up the focus, which falls to the body. Waiting for that first keeps the
  // last expectation from passing merely because the focus never moved.
  await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
  end();
  await vi.waitFor(() => expect(document.activeElement).toBe(toggle));
});

test("a plugin's screens say why there is nothing to see", async () => {
  const service = createService();
  service.$preferences.set(null);
  const root = await show(pluginPageView, service);
  const settings = await show(pluginSettingsView, service);
  // Reads main alone, since the header holds the title and would mix the plugin's name into the
  // text.
  const texts = async () => {
    await frames();
    return [root, settings].map((screen) => screen.querySelector("main")?.textContent?.trim());
  };
  // Until the account's list is there, nothing is missing.
  expect(await texts()).toEqual(["", ""]);
  // The list is now known and empty, so the reason changes from waiting to "not found" without a
  // new mount.
  service.$preferences.set({});
  expect(await texts()).toEqual(["Plugin not found.", "Plugin not found."]);
  service.$pluginsInfo.set([plugin("p", { enabled: false })]);
  expect(await texts()).toEqual(["This plugin is not enabled.", "This plugin is not enabled."]);
  service.$pluginsInfo.set([plugin("p")]);
  // Enabled, without error, page or tab: both views fall to the loading template, which has no
  // text.
  service.$status.set({ loading: true, error: null });
  expect(await texts()).toEqual(["", ""]);
  // An empty message is falsy, so the general sentence takes its place.
  service.$status.set({ loading: false, error: new Error("") });
  expect(await texts()).toEqual(["This plugin failed to load.", "This plugin failed to load."]);
  // With neither loading nor an error left, the shared checks return null and each view ends in
  // its own last message.
  service.$status.set({ loading: false, error: null });
  expect(await texts()).toEqual(["Page not found.", "This plugin has no settings."]);
});

test.each([installedPluginsView, pluginSettingsView, pluginPageView])(
  "an account whose plugins can't be read is told so, and can ask again: %o",
  async (view) => {
    const service = createService();
    service.$preferences.set(null);
    // Uses up the first call alone; the retry gets the implementation that is set further down.
    service.loadEnabledPlugins.mockRejectedValueOnce(createRefusal(400));
    const root = await show(view, service);
    expect(root.querySelector("main")?.textContent).toContain("Failed to load plugins");
    service.loadEnabledPlugins.mockImplementation(async () => service.$preferences.set({}));
    await click(root, "main [role=alert] button");
    // No plugins were set, so the list screen reports none installed and the two others cannot
    // find "p".
    expect(root.querySelector("main")?.textContent).toMatch(/No plugins installed|Plugin not found/);
  },
);

test("an address that the user granted can be taken back", async () => {
  const service = createService();
  service.$pluginsInfo.set([plugin("p")]);
  service.$origins.set(["https://a.example/*"]);
  const root = await show(pluginSettingsView, service);
  await click(root, '[aria-label="Revoke access to https://a.example/*"]');
  // Revoking leaves no address, and there was no tab, so the view goes from its system settings to
  // the empty message by itself.
  expect(root.querySelector("main")?.textContent).toContain("This plugin has no settings.");
});

test("a community plugin is installed from its page, which shows what is known of it", async () => {
  const service = createService();
  const listing = { id: "p", name: "Plugin", author: "Ann", repo: "ann/p", installed: false };
  service.loadRegistryListings.mockImplementation(async () => service.$registryListings.set([listing]));
  // Fails on every call, to show that the version and the install button do not depend on the
  // readme.
  service.getReadme.mockRejectedValue(new Error("HTTP 500"));
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const root = await show(communityPluginListingView, service);
  await vi.waitFor(() => expect(root.textContent).toContain("Version: 1.2.0"));
  // The first click is declined and must stay silent; the second one meets the default, which
  // succeeds.
  service.installPlugin.mockRejectedValueOnce(new PermissionsDeclinedError());
  await click(root, "main .rounded-button");
  expect(toasts()).toEqual([]);
  await click(root, "main .rounded-button");
  await vi.waitFor(() => expect(toasts()).toEqual(["Installed Plugin"]));
});

test("a plugin's page that met an outage fills with the network", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const service = createService();
  service.loadRegistryListings.mockRejectedValueOnce(createOutage());
  service.getReadme.mockRejectedValueOnce(createOutage());
  const root = await show(communityPluginListingView, service);
  await vi.waitFor(() => expect(root.textContent).toContain("Failed to load plugin"));
  const listing = { id: "p", name: "Plugin", installed: false };
  service.loadRegistryListings.mockImplementation(async () => service.$registryListings.set([listing]));
  // The listing failed once and now has an implementation that fills the signal, so being online
  // again is enough; nobody clicks.
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(root.textContent).toContain("Version: 1.2.0"));
  // The readme has an outage of its own to get over. The element's presence is what is checked,
  // not the text drawn in it.
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(root.querySelector("rendered-markdown")).not.toBeNull());
});

test("a registry that can't be reached can be asked again", async () => {
  const service = createService();
  service.loadRegistryListings.mockRejectedValueOnce(new Error("registry HTTP 500"));
  const root = await show(communityPluginsView, service);
  expect(root.textContent).toContain("Failed to load plugins");
  // An empty list differs from the null that the signal starts with: it is an answer, and leads to
  // the message for no plugins.
  service.loadRegistryListings.mockImplementation(async () => service.$registryListings.set([]));
  await click(root, "main button");
  expect(root.textContent).toContain("No community plugins to show");
});
