/*
 * Exercises the list of installed plugins, the settings synced with it, the origins that users
 * grant and the data kept on the device. Most tests run a real manager over a real provider; only
 * the account's server is a stub, which holds one array of records. Changes therefore take the
 * whole path of read, change and write, and the stub's call counts show what they cost. A second
 * manager or a direct write to the stub plays another device. The tests of device data replace
 * `localStorage` instead.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { InstalledPlugin, PreferenceRecord } from "../../core/wire.ts";
import { PreferencesProvider } from "../../dataLayer/preferencesProvider.ts";
import type { Api } from "../../network/api.ts";
import { FakeStorage } from "../../network/auth/testKit.ts";
import { PluginPermissionsManager } from "../permissions/pluginPermissionsManager.ts";
import { PluginLocalDataStore, PluginMemoryDataStore } from "./pluginLocalData.ts";
import { PluginPreferencesManager } from "./pluginPreferencesManager.ts";

// Vitest hoists these mocks above the imports, so the modules imported above already get the stubs
// and no dialog or toast is needed.
vi.mock("../permissions/pluginPermissionModals.ts", () => ({ showPluginFetchPermissionModal: vi.fn() }));
vi.mock("../../core/page/toasts.ts", () => ({ showToast: vi.fn() }));

const plugin = (id: string, members: Partial<InstalledPlugin> = {}): InstalledPlugin => ({
  id,
  name: id.toUpperCase(),
  version: "1.0.0",
  repo: `ann/${id}`,
  enabled: true,
  permissions: {},
  ...members,
});

/** An account whose data server keeps the last list written. */
async function setUp(...plugins: InstalledPlugin[]) {
  // Reassigned by each write and shared by every provider built on the same `api`, which is how
  // two managers can see each other's changes.
  let records = [{ $type: "app.bsky.actor.defs#tavrelInstalledPluginsPref", plugins }] as PreferenceRecord[];
  const api = {
    isAuthenticated: true,
    getPreferences: vi.fn(async () => structuredClone(records)),
    getLabelers: async () => [],
    updatePreferences: vi.fn(async (changed: PreferenceRecord[]) => {
      // Copied on the way in, as on the way out, so that no manager holds an object that is also
      // the server's state.
      records = structuredClone(changed);
    }),
  };
  const provider = new PreferencesProvider(api as unknown as Api);
  // Until the preferences have loaded, the manager's signals give an empty list, and `getIds`
  // reads them without waiting.
  await provider.requirePreferences();
  const manager = new PluginPreferencesManager(provider);
  const getIds = () => manager.$installedPlugins.get().map(({ id }) => id);
  return { api, manager, getIds };
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("changes at one time all count", async () => {
  const { api, manager, getIds } = await setUp(plugin("a"), plugin("b"));
  // Each change works on the list its predecessors left: the settings of `a` go with its removal,
  // and the later save for `b` keeps it disabled. The two saves belong to different plugins, so
  // neither replaces the other and five writes remain.
  await Promise.all([
    manager.writeSettingsForPlugin("a", { words: 1 }),
    manager.addInstalledPlugin(plugin("c")),
    manager.setPluginDisabled("b"),
    manager.removeInstalledPlugin("a"),
    manager.writeSettingsForPlugin("b", [2]),
  ]);
  expect(getIds()).toEqual(["b", "c"]);
  expect(manager.$enabledPlugins.get().map(({ id }) => id)).toEqual(["c"]);
  expect(await manager.readSettingsForPlugin("a")).toBeNull();
  expect(await manager.readSettingsForPlugin("b")).toEqual([2]);
  expect(api.updatePreferences).toHaveBeenCalledTimes(5);
});

test("a plugin that saves without end keeps nobody from switching it off", async () => {
  const { api, manager } = await setUp(plugin("a"));
  // None of these is awaited. While one save waits for its turn, later ones only replace its data,
  // so the switch-off queues behind very few writes and the last value, 99, is the one that stays.
  const saves = Array.from({ length: 100 }, (_, count) => manager.writeSettingsForPlugin("a", count));
  await manager.setPluginDisabled("a");
  expect(api.updatePreferences.mock.calls.length).toBeLessThanOrEqual(3);
  await Promise.all(saves);
  expect(await manager.readSettingsForPlugin("a")).toBe(99);
});

test("a plugin that saves again whenever it has saved does so more rarely after a while, and its last word counts", async () => {
  vi.useFakeTimers();
  const { api, manager } = await setUp(plugin("a"));
  // Awaiting each save leaves none waiting to be merged, so all 100 are written. The pause starts
  // only when more than 100 were asked for within the window.
  for (let count = 0; count < 100; count++) await manager.writeSettingsForPlugin("a", count);
  expect(api.updatePreferences).toHaveBeenCalledTimes(100);
  // The save of 100 is the 101st within the window and has to wait 3000 ms. The save of 101 finds
  // it waiting, replaces its data and shares its promise, so both cost one write.
  const saves = [100, 101].map((count) => manager.writeSettingsForPlugin("a", count));
  await vi.advanceTimersByTimeAsync(2900);
  expect(api.updatePreferences).toHaveBeenCalledTimes(100);
  await vi.advanceTimersByTimeAsync(100);
  await Promise.all(saves);
  expect(api.updatePreferences).toHaveBeenCalledTimes(101);
  expect(await manager.readSettingsForPlugin("a")).toBe(101);
  // This save is still pausing when the plugin is removed. At its turn it finds no entry and
  // leaves the preferences as they are, so it resolves without bringing settings back for a plugin
  // that has gone.
  const late = manager.writeSettingsForPlugin("a", 102);
  await manager.removeInstalledPlugin("a");
  await vi.advanceTimersByTimeAsync(3000);
  await late;
  expect(await manager.readSettingsForPlugin("a")).toBeNull();
});

test("what plugins read often is asked for rarely; what they saved and what other devices stored comes back", async () => {
  vi.useFakeTimers();
  const { api, manager } = await setUp(plugin("a"));
  const other = new PluginPreferencesManager(new PreferencesProvider(api as unknown as Api));
  const read = () => manager.readSettingsForPlugin("a", { fresh: true });
  const readOften = () => Promise.all(Array.from({ length: 100 }, read));

  await other.writeSettingsForPlugin("a", 1);
  // Clears only the counted calls; the stub goes on answering.
  api.getPreferences.mockClear();
  // The first read asks the server and the other 99 get the same pending answer.
  expect(new Set(await readOften())).toEqual(new Set([1]));
  expect(api.getPreferences).toHaveBeenCalledTimes(1);

  // An own save changes what the page knows, so the answer of 1 from before no longer serves,
  // although it is younger than five seconds.
  await manager.writeSettingsForPlugin("a", 2);
  expect(await read()).toBe(2);
  await other.writeSettingsForPlugin("a", 3);
  // An answer serves only while its age is below 5000 ms, so at exactly 5000 the server is asked
  // again.
  await vi.advanceTimersByTimeAsync(5000);
  expect(await read()).toBe(3);

  // Without a network the latest that is known has to do.
  api.getPreferences.mockRejectedValue(new TypeError("Failed to fetch"));
  await vi.advanceTimersByTimeAsync(5000);
  expect(await read()).toBe(3);
});

test("a plugin that another device has installed meanwhile isn't added a second time", async () => {
  const { api, manager } = await setUp();
  const plugins = [plugin("a")];
  // Written past the manager, whose own list is still empty. Whether the plugin is new is decided
  // inside the change, not from what the page knew before.
  await api.updatePreferences([{ $type: "app.bsky.actor.defs#tavrelInstalledPluginsPref", plugins }]);
  expect(await manager.addInstalledPlugin(plugin("a"))).toBe(false);
  expect(manager.$installedPlugins.get()).toHaveLength(1);
});

test("a change to a plugin that isn't installed fails and writes nothing", async () => {
  const { api, manager } = await setUp(plugin("a"));
  const message = "Tried to update preference for uninstalled plugin: gone";
  await expect(manager.setPluginEnabled("gone")).rejects.toThrow(message);
  // `a` is installed but stays enabled, because all ids are checked before any entry is changed.
  await expect(manager.setPluginsDisabled(["a", "gone"])).rejects.toThrow(message);
  await manager.setPluginsDisabled([]);
  expect(api.updatePreferences).not.toHaveBeenCalled();
  expect(manager.$installedPlugin.get("a")?.enabled).toBe(true);
});

describe("addresses that the user allows", () => {
  const origin = "https://api.example/*";
  const asking = plugin("a", { permissions: { userFetch: true, fetch: ["https://*.example"] } });

  test("are asked for one at a time, kept, and taken back", async () => {
    const { manager } = await setUp(asking);
    // Keeps the resolvers, so that the test decides when each question is answered.
    const answers: ((isAllowed: boolean) => void)[] = [];
    const ask = vi.fn((_question: object) => new Promise<boolean>((resolve) => answers.push(resolve)));
    const permissions = new PluginPermissionsManager(manager, ask);
    const first = permissions.requestFetchPermission("a", "https://api.example/v1?q");
    // The first question is still open, so these two get false at once; if they waited for an
    // answer, the test would hang here.
    expect(await permissions.requestFetchPermission("a", "https://other.example/")).toBe(false);
    expect(await permissions.requestFetchPermission("a", "http://api.example/")).toBe(false);
    expect(ask.mock.calls).toEqual([[{ pluginName: "A", origin }]]);
    answers[0]?.(true);
    expect(await first).toBe(true);
    expect(permissions.getPermissionsForPlugin("a").fetch).toEqual(["https://*.example", origin]);
    // Covered by the origin just granted, so nothing is asked and the next question is the second,
    // `answers[1]`.
    expect(await permissions.requestFetchPermission("a", "https://api.example/v2")).toBe(true);

    const declined = permissions.requestFetchPermission("a", "https://no.example");
    answers[1]?.(false);
    expect(await declined).toBe(false);
    await permissions.revokeUserGrantedFetchOrigin("a", origin);
    expect(permissions.hasUserGrantedFetchOrigins("a")).toBe(false);
  });

  test("don't count when the plugin may not ask, and a failed question can be asked again", async () => {
    const { manager } = await setUp(
      plugin("old", { userGrantedFetchOrigins: [origin] }),
      plugin("odd", {
        ...asking,
        id: "odd",
        userGrantedFetchOrigins: ["https://x/y", 1, "http://x/*"] as string[],
      }),
    );
    const ask = vi.fn().mockRejectedValueOnce(new Error("no dialog")).mockResolvedValueOnce(false);
    const permissions = new PluginPermissionsManager(manager, ask);
    expect(permissions.getPermissionsForPlugin("old").allowsFetch("https://api.example/")).toBe(false);
    await expect(permissions.requestFetchPermission("old", "https://api.example")).rejects.toThrow(
      '"old" does not have the "userFetch" permission',
    );
    expect(permissions.getUserGrantedFetchOrigins("odd")).toEqual(["https://x/*"]);
    await expect(permissions.requestFetchPermission("odd", origin)).rejects.toThrow("no dialog");
    expect(await permissions.requestFetchPermission("odd", origin)).toBe(false);
  });

  test("a new version that declares one of them asks for it all the same", async () => {
    const { manager } = await setUp({ ...asking, userGrantedFetchOrigins: [origin] });
    const permissions = new PluginPermissionsManager(manager);
    const manifest = {
      id: "a",
      name: "A",
      version: "2",
      permissions: { fetch: [origin], actions: ["mute"] },
    };
    // The user's own grant of this origin doesn't stand in for consent to a declared permission,
    // so it is still listed.
    expect(permissions.getPermissionsUpdate("a", manifest).permissionsDiff).toEqual({
      fetch: [origin],
      actions: ["mute"],
    });
    // Working out the difference grants nothing; `mute` is so far only in the manifest.
    expect(() => permissions.requireActionPermission({ pluginId: "a" }, "mute")).toThrow(
      '"a" does not have "mute" action permission',
    );
  });
});

describe("data on the device", () => {
  const storage = new FakeStorage();
  // Stubbed before each test, since the `afterEach` above removes all stubbed globals.
  beforeEach(() => vi.stubGlobal("localStorage", storage));

  test("belongs to one account and one plugin", () => {
    const [ana, ben] = [new PluginLocalDataStore("did:plc:ana"), new PluginLocalDataStore("did:plc:ben")];
    ana.set("a", { x: [1] });
    expect([ana.get("a"), ana.get("b"), ben.get("a")]).toEqual([{ x: [1] }, null, null]);
    // Broken JSON under the key the store builds from prefix, account and plugin; reading it gives
    // null instead of throwing.
    storage.setItem("tavrelPluginLocalData:did:plc:ana:b", "{");
    expect(ana.get("b")).toBeNull();
    ana.clear("a");
    expect(ana.get("a")).toBeNull();
  });

  // The stores are created before `localStorage` is stubbed, which works because they touch it
  // only when called.
  test.each([new PluginLocalDataStore("did:plc:ana"), new PluginMemoryDataStore()])(
    "can be nothing",
    (store) => {
      store.set("a", undefined);
      expect(store.get("a")).toBeNull();
      store.set("a", 0);
      expect(store.get("a")).toBe(0);
    },
  );
});

test("plugins can't fill the account's preferences, and a full one can still shrink", async () => {
  const { manager } = await setUp(plugin("a"), plugin("b"));
  // 70,000 fits under the limit of 75,000, but another 10,000 doesn't. Once `a` shrinks to 60,000,
  // the same save for `b` succeeds.
  await manager.writeSettingsForPlugin("a", "x".repeat(70_000));
  await expect(manager.writeSettingsForPlugin("b", "x".repeat(10_000))).rejects.toThrow("too large");
  expect(await manager.readSettingsForPlugin("b")).toBeNull();
  await manager.writeSettingsForPlugin("a", "x".repeat(60_000));
  await manager.writeSettingsForPlugin("b", "x".repeat(10_000));
});

test("a greedy plugin leaves every other one some room, and keeps its own", async () => {
  const { manager } = await setUp(plugin("greedy"), plugin("modest"));
  // With the 1000 of `modest` the texts come to 75,800 characters, over the limit, and yet both
  // must be kept; the measured size therefore can't be a plain sum.
  await manager.writeSettingsForPlugin("greedy", "x".repeat(74_800));
  await manager.writeSettingsForPlugin("modest", "x".repeat(1000));
  await manager.writeSettingsForPlugin("greedy", "y".repeat(74_800));
  expect(await manager.readSettingsForPlugin("modest")).toHaveLength(1000);
});
