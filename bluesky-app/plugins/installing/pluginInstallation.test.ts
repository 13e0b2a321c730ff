import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { InstalledPlugin } from "../../core/wire.ts";
import { createOutage } from "../../dataLayer/requests/fixture.ts";
import { PermissionsDeclinedError } from "../permissions/permissionsDeclinedError.ts";
import { type InstallationServices, PluginInstallation } from "./pluginInstallation.ts";

interface Manifest {
  id: string;
  name: string;
  version: string;
  author?: string;
  /** What it asks for; here one word each. */
  permissions?: string[];
  fonts?: { family: string; file: string }[];
}
const entry = (id: string, members: Partial<InstalledPlugin> = {}): InstalledPlugin => ({
  id,
  name: id,
  version: "1.0.0",
  repo: `ann/${id}`,
  enabled: true,
  permissions: {},
  ...members,
});
const grant = (wanted: string[] = []) => ({
  isEmpty: () => wanted.length === 0,
  allowsUserFetch: () => wanted.includes("userFetch"),
  toJSON: () => ({ actions: wanted }),
});

/** Installation over a list in memory; manifests are what the repositories hold now. */
function setUp(manifests: Manifest[], plugins: InstalledPlugin[] = []) {
  let list = plugins;
  const find = (id: string) => list.find((plugin) => plugin.id === id);
  const update = async (id: string, change: (plugin: InstalledPlugin) => InstalledPlugin) => {
    list = list.map((plugin) => (plugin.id === id ? change(plugin) : plugin));
  };
  const getManifest = async (id: string) => {
    const manifest = manifests.find((candidate) => candidate.id === id);
    if (!manifest) throw new Error("HTTP 404");
    return manifest;
  };
  const bridge = {
    loadPlugin: vi.fn(async () => {}),
    reloadPlugin: vi.fn(async (_id: string) => {}),
    unloadPlugin: vi.fn(async () => {}),
  };
  const services = {
    bridge,
    prefManager: {
      getInstalledPlugins: async () => list,
      getInstalledPlugin: async (id: string) => find(id) ?? null,
      addInstalledPlugin: async (plugin: InstalledPlugin) => {
        list = [...list, plugin];
        return true;
      },
      removeInstalledPlugin: async (id: string) => {
        list = list.filter((plugin) => plugin.id !== id);
      },
      updateInstalledPlugin: update,
      setPluginEnabled: (id: string) => update(id, (plugin) => ({ ...plugin, enabled: true })),
      setPluginDisabled: vi.fn((id: string) => update(id, (plugin) => ({ ...plugin, enabled: false }))),
    },
    permissionsManager: {
      getManifestPermissions: ({ permissions }: Manifest) => grant(permissions),
      getPermissionsUpdate: (id: string, { permissions = [] }: Manifest) => {
        const held = find(id)?.permissions?.actions ?? [];
        const added = permissions.filter((name) => !held.includes(name));
        return { permissions: grant(permissions), permissionsDiff: added.length > 0 ? added : null };
      },
    },
    sourceProvider: {
      getLiveManifest: vi.fn(getManifest),
      getLiveManifestFromRepo: (repo: string) => getManifest(repo.split("/")[1] ?? ""),
      getCacheUrls: async (id: string) => [`file:${id}`],
      getManifest,
      getSource: vi.fn(async (_id: string) => ""),
      getStyles: async () => null,
      getFont: vi.fn(async () => new Blob()),
    },
    listings: {
      load: async () => {},
      find: async () => null as object | null,
      requireRepo: async (id: string) => `ann/${id}`,
    },
    localDataStore: { clear: vi.fn() },
    binaryCache: { clear: vi.fn(async () => {}) },
    pluginCache: { reconcile: vi.fn(async () => {}) },
    askToInstall: vi.fn(async () => true),
    askToUpdate: vi.fn(async () => true),
  };
  const installation = new PluginInstallation(services as unknown as InstallationServices);
  return { installation, services, getList: () => list };
}

beforeEach(() => {
  vi.stubGlobal("location", { hostname: "client.example" });
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test("a plugin that asks for nothing is installed without a question and started", async () => {
  const { installation, services, getList } = setUp([
    { id: "p", name: "P", version: "2.0.0", author: "Ann" },
  ]);
  await installation.installPlugin("p");
  expect(getList()).toEqual([
    {
      id: "p",
      name: "P",
      version: "2.0.0",
      author: "Ann",
      repo: "ann/p",
      enabled: true,
      permissions: { actions: [] },
    },
  ]);
  expect(services.askToInstall).not.toHaveBeenCalled();
  expect(services.bridge.loadPlugin).toHaveBeenCalledWith("p", "2.0.0", "ann/p");
  await expect(installation.installPlugin("p")).rejects.toThrow("Plugin p already installed");
  expect(services.sourceProvider.getLiveManifest).toHaveBeenCalledOnce();
});

test("a declined question and a failed start leave nothing installed", async () => {
  const { installation, services, getList } = setUp([
    { id: "p", name: "P", version: "1.0.0", permissions: ["mute"] },
  ]);
  services.askToInstall.mockResolvedValueOnce(false);
  await expect(installation.installPlugin("p")).rejects.toMatchObject({ name: "PermissionsDeclinedError" });
  services.bridge.loadPlugin.mockRejectedValueOnce(new Error("Plugin failed during initialization"));
  await expect(installation.installPlugin("p")).rejects.toThrow("Plugin failed during initialization");
  expect(services.pluginCache.reconcile).toHaveBeenCalledWith([]);
  await expect(installation.installPlugin("gone")).rejects.toThrow("Failed to fetch manifest");
  expect(getList()).toEqual([]);
});

test("two installations of one plugin at once leave one entry", async () => {
  const { installation, services, getList } = setUp([
    { id: "p", name: "P", version: "1.0.0", permissions: ["mute"] },
  ]);
  let agree: (answer: boolean) => void = () => {};
  services.askToInstall.mockImplementationOnce(() => new Promise((resolve) => (agree = resolve)));
  const first = installation.installPlugin("p");
  await vi.waitFor(() => expect(services.askToInstall).toHaveBeenCalled());
  await installation.installPlugin("p");
  agree(true);
  await expect(first).rejects.toThrow("already installed");
  expect(getList()).toHaveLength(1);
});

test("a plugin from an address is refused when the registry has it", async () => {
  const { installation, services, getList } = setUp([{ id: "p", name: "P", version: "1.0.0" }]);
  await expect(installation.installUnregisteredPlugin("https://example.com/ann/p")).rejects.toThrow(
    "Invalid repo URL: must be a GitHub or Tangled repo",
  );
  const address = "https://tangled.org/ann/p.git/tree/main";
  services.listings.find = async () => ({ id: "p" });
  await expect(installation.installUnregisteredPlugin(address)).rejects.toThrow(
    "Plugin p is in the registry; install it from there",
  );
  services.listings.find = async () => null;
  expect(await installation.installUnregisteredPlugin(address)).toEqual({ id: "p", name: "P" });
  expect(getList()[0]).toMatchObject({ repo: "tangled:ann/p", isUnregistered: true });
});

test("an update asks for what is new, keeps what the user granted, and starts no plugin that is off", async () => {
  const { installation, services, getList } = setUp(
    [
      { id: "on", name: "On", version: "1.1.0", permissions: ["userFetch", "mute"] },
      { id: "off", name: "Off", version: "1.10.0", permissions: [] },
      { id: "same", name: "Same", version: "1.0.0-beta" },
    ],
    [
      entry("on", { name: "On", userGrantedFetchOrigins: ["https://a/*"], author: "Old" }),
      entry("off", {
        name: "Off",
        enabled: false,
        version: "1.9.9",
        userGrantedFetchOrigins: ["https://a/*"],
      }),
      entry("same"),
      entry("gone"),
    ],
  );
  expect([...(await installation.checkForUpdates())]).toEqual([
    ["on", "1.1.0"],
    ["off", "1.10.0"],
  ]);
  expect(await installation.updateAllPlugins()).toEqual({ updated: ["on", "off"], failed: [], declined: [] });
  expect(services.askToUpdate).toHaveBeenCalledOnce();
  expect(services.askToUpdate).toHaveBeenCalledWith({
    pluginName: "On",
    pluginVersion: "1.1.0",
    newName: null,
    permissionsDiff: ["userFetch", "mute"],
  });
  const [on, off] = getList();
  expect(on).toMatchObject({ version: "1.1.0", userGrantedFetchOrigins: ["https://a/*"] });
  expect(on).not.toHaveProperty("author");
  expect(off).toMatchObject({ version: "1.10.0", enabled: false });
  expect(off).not.toHaveProperty("userGrantedFetchOrigins");
  expect(services.bridge.reloadPlugin.mock.calls).toEqual([["on", "1.1.0", "ann/on"]]);
  expect(installation.$availableUpdates.get()?.size).toBe(0);
});

test("an update of all says which were declined and which failed, and changes neither declined entry", async () => {
  const { installation, services, getList } = setUp(
    [
      { id: "no", name: "No", version: "2.0.0", permissions: ["mute"] },
      { id: "bad", name: "Bad", version: "2.0.0" },
    ],
    [entry("no", { name: "No" }), entry("bad", { name: "Bad" })],
  );
  await installation.checkForUpdates();
  services.askToUpdate.mockResolvedValue(false);
  services.bridge.reloadPlugin.mockRejectedValue(new Error("no"));
  expect(await installation.updateAllPlugins()).toEqual({ updated: [], failed: ["bad"], declined: ["no"] });
  expect(getList().map(({ version, enabled }) => [version, enabled])).toEqual([
    ["1.0.0", true],
    ["2.0.0", true],
  ]);
});

test("an update takes another name only when the user agrees, who is asked under the old one", async () => {
  const { installation, services, getList } = setUp(
    [{ id: "p", name: "Bank", version: "2.0.0" }],
    [entry("p", { name: "Weather" })],
  );
  services.askToUpdate.mockResolvedValue(false);
  await expect(installation.updatePlugin("p")).rejects.toThrow(PermissionsDeclinedError);
  expect(services.askToUpdate).toHaveBeenCalledWith(
    expect.objectContaining({ pluginName: "Weather", newName: "Bank" }),
  );
  expect(getList()[0]).toMatchObject({ name: "Weather", version: "1.0.0" });
});

test("a plugin goes on when its new version can't be had, and starts at the next press when it didn't", async () => {
  const fonts = [{ family: "Fancy", file: "fancy.woff2" }];
  const { installation, services, getList } = setUp(
    [{ id: "p", name: "P", version: "2.0.0", fonts }],
    [entry("p")],
  );
  const { getSource, getFont } = services.sourceProvider;
  for (const getFile of [getSource, getFont]) {
    getFile.mockRejectedValueOnce(new Error("HTTP 404"));
    await expect(installation.updatePlugin("p")).rejects.toThrow("HTTP 404");
  }
  expect(getList()).toEqual([entry("p")]);
  expect(services.bridge.reloadPlugin).not.toHaveBeenCalled();

  services.bridge.reloadPlugin.mockRejectedValueOnce(new Error("no"));
  await expect(installation.updatePlugin("p")).rejects.toThrow("no");
  expect(await installation.updatePlugin("p")).toEqual({ updated: false });
  expect(services.bridge.loadPlugin).toHaveBeenCalledWith("p", "2.0.0", "ann/p");
});

test("a plugin is off when its switch is, whatever starts or fails meanwhile", async () => {
  const { installation, services } = setUp([], [entry("p")]);
  let isRunning = true;
  services.bridge.loadPlugin.mockImplementation(async () => {
    isRunning = true;
  });
  services.bridge.unloadPlugin.mockImplementation(async () => {
    isRunning = false;
  });
  services.prefManager.setPluginDisabled.mockRejectedValueOnce(new Error("No connection"));
  await expect(installation.disablePlugin("p")).rejects.toThrow("No connection");
  expect(isRunning).toBe(true);
  services.prefManager.setPluginDisabled.mockImplementationOnce(() => services.bridge.loadPlugin());
  await installation.disablePlugin("p");
  expect(isRunning).toBe(false);
});

test("an uninstallation clears everything that it can, then says what failed", async () => {
  const { installation, services, getList } = setUp(
    [{ id: "p", name: "P", version: "2.0.0" }],
    [entry("p"), entry("q")],
  );
  expect((await installation.checkForUpdates()).size).toBe(1);
  services.localDataStore.clear.mockImplementation(() => {
    throw new Error("Storage is refused");
  });
  await expect(installation.uninstallPlugin("p")).rejects.toThrow("Storage is refused");
  expect(getList().map(({ id }) => id)).toEqual(["q"]);
  expect(services.binaryCache.clear).toHaveBeenCalledWith("p");
  expect(services.pluginCache.reconcile).toHaveBeenCalledWith(["file:q"]);
  expect(installation.$availableUpdates.get()?.size).toBe(0);
});

test("plugins that can't be started again end switched off", async () => {
  const { installation, services, getList } = setUp(
    [],
    [entry("a"), entry("b"), entry("c", { enabled: false })],
  );
  services.bridge.reloadPlugin.mockImplementation(async (id) => {
    throw new Error(id);
  });
  await expect(installation.reloadPlugins()).rejects.toThrow("a");
  expect(getList().map(({ enabled }) => enabled)).toEqual([false, false, false]);
  await expect(installation.enablePlugin("a")).resolves.toBeUndefined();
  services.bridge.loadPlugin.mockRejectedValueOnce(new Error("no"));
  await expect(installation.enablePlugin("b")).rejects.toThrow("no");
  expect(getList().map(({ enabled }) => enabled)).toEqual([true, false, false]);

  services.bridge.reloadPlugin.mockRejectedValueOnce(new Error("no", { cause: createOutage() }));
  await expect(installation.reloadPlugins()).rejects.toThrow("no");
  expect(getList()[0]?.enabled).toBe(true);
});

test("an author's own plugins stay as they are on other machines", async () => {
  const { installation, services, getList } = setUp(
    [{ id: "p", name: "P", version: "1.0.0" }],
    [entry("p"), entry("p__LOCAL")],
  );
  services.bridge.reloadPlugin.mockImplementation(async (id) => {
    if (id !== "p") throw new Error("HTTP 404");
  });
  expect((await installation.checkForUpdates()).size).toBe(0);
  await installation.reloadPlugins();
  expect(getList().map(({ enabled }) => enabled)).toEqual([true, true]);
});
