/*
 * Checks how enabled plugins start and how previews are installed, with a hand-made host and a
 * mocked toast, so the wording of each message can be read from the mock's calls. Failures are
 * queued per plugin and used up one by one, which lets a test say how many attempts fail before
 * one succeeds. Fake timers stand in for the waits between attempts.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { showToast } from "../core/page/toasts.ts";
import type { InstalledPlugin } from "../core/wire.ts";
import { createOutage } from "../dataLayer/requests/fixture.ts";
import type { PluginHost } from "./pluginHost.ts";
import { installPreviews, startEnabledPlugins } from "./pluginStartup.ts";

vi.mock("../core/page/toasts.ts", () => ({ showToast: vi.fn() }));

/** As the bridge puts it: the cause is further down. */
function createFailure(isPassing: boolean): Error {
  const cause = isPassing ? createOutage() : new SyntaxError("Unexpected token");
  return new Error("Could not fetch plugin source", { cause: new Error("in between", { cause }) });
}

/** Plugins that are all switched on; each fails as often as it has failures. */
function setUp(failures: Record<string, Error[]>) {
  const plugins = Object.keys(failures).map((id) => ({ id, version: "1", repo: "r", enabled: true }));
  const started: string[] = [];
  const loadPlugin = async (id: string) => {
    // Each attempt takes one failure off the plugin's queue; once it is empty the plugin starts.
    // With two queued failures, the third attempt is the one that reaches `started`.
    const failure = failures[id]?.shift();
    if (failure) throw failure;
    started.push(id);
  };
  const host = {
    prefManager: {
      getEnabledPlugins: async () => plugins,
      // Hands out the very object the test holds, so a change of `enabled` there is seen by a
      // later lookup.
      getInstalledPlugin: async (id: string) => plugins.find((plugin) => plugin.id === id) ?? null,
    },
    pluginBridge: {
      loadPlugin,
      loadPlugins: async (requests: InstalledPlugin[]) => {
        const erroredPlugins: object[] = [];
        // A rejection is collected, not passed on, so one failing plugin doesn't keep the next
        // from loading.
        for (const { id } of requests)
          await loadPlugin(id).catch((error) => erroredPlugins.push({ pluginId: id, error }));
        return { erroredPlugins };
      },
    },
  } as unknown as PluginHost;
  return { host, plugins, started };
}

beforeEach(() => {
  vi.stubGlobal("location", { hostname: "client.example" });
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test("a plugin whose files were out of reach starts when they are there, unless it was switched off", async () => {
  const passing = () => createFailure(true);
  const { host, plugins, started } = setUp({
    fine: [],
    slow: [passing(), passing()],
    off: [passing()],
    broken: [createFailure(false)],
  });
  await startEnabledPlugins(host);
  expect(started).toEqual(["fine"]);
  // Happens after the first attempt and before time moves on, so the retry of "off" meets a plugin
  // that has been switched off.
  for (const plugin of plugins) plugin.enabled = plugin.id !== "off";
  await vi.advanceTimersByTimeAsync(60_000);
  // "broken" had a single failure queued, so a second attempt would have put it in this list: its
  // absence shows that a syntax error isn't retried.
  expect(started).toEqual(["fine", "slow"]);
  expect(vi.mocked(showToast).mock.calls.map(([message]) => message)).toEqual([
    "Failed to load plugin(s): slow, off, broken - Could not fetch plugin source",
  ]);
});

test("a link to a preview puts no words into the client's mouth", async () => {
  // The toast of the test before is still recorded on the shared mock.
  vi.mocked(showToast).mockClear();
  const host = { listings: { findForPreview: async () => null } } as unknown as PluginHost;
  await installPreviews(host, ["notebok", "Your account is locked. Call +1 555 0100"]);
  expect(vi.mocked(showToast).mock.calls.map(([message]) => message)).toEqual([
    'Plugin "notebok" not found',
    "Plugin not found",
  ]);
});
