import { afterEach, expect, test, vi } from "vitest";
import type { Router } from "../core/router.ts";
import type { FeedViewPost, InstalledPlugin } from "../core/wire.ts";
import type { IdentityResolver } from "../network/atproto.ts";
import type { AuthSession } from "../network/auth.ts";
import type { Constellation } from "../network/constellation.ts";
import { makeDataLayer } from "../ui/testKit.ts";
import { PluginHandler } from "./pluginHandler.ts";
import type { PluginHost } from "./pluginHost.ts";
import { PluginService } from "./pluginService.ts";

const FEED = "at://feed";
const installed = (members: Partial<InstalledPlugin>): InstalledPlugin => ({
  id: "p",
  name: "P",
  version: "1.0.0",
  repo: "ann/p",
  enabled: false,
  ...members,
});

function setUp(plugins: InstalledPlugin[] = []) {
  const dataLayer = makeDataLayer(
    {},
    { preferences: [{ $type: "app.bsky.actor.defs#tavrelInstalledPluginsPref", plugins }] },
  );
  const { hiddenFeedItemsStore, preferencesProvider } = dataLayer;
  const service = new PluginService(
    preferencesProvider,
    { did: "did:plc:me", handle: "me.example" } as AuthSession,
    dataLayer,
    hiddenFeedItemsStore,
    {} as Router,
    {} as Constellation,
    {} as IdentityResolver,
  );
  const loadPage = (uris: string[], reload: boolean) =>
    dataLayer.emitAsync("feedLoaded", {
      feedURI: FEED,
      feed: { feed: uris.map((uri) => ({ post: { uri } }) as FeedViewPost) },
      reload,
    });
  return { service, dataLayer, loadPage, getHidden: () => hiddenFeedItemsStore.get(FEED) };
}

/** A machinery of which only the feed filters are there; the test gives their verdicts. */
function addFilter(service: PluginService) {
  const verdicts: ((hidden: Record<string, boolean>) => void)[] = [];
  const judgePage = () => new Promise((resolve) => verdicts.push(resolve));
  const installation = { reconcileFileCache: async () => {} };
  service.$host.set({ feedFilters: { judgePage }, installation } as unknown as PluginHost);
  return verdicts;
}

afterEach(() => vi.useRealTimers());

test("an account without running plugins loads none of their machinery and waits for nothing", async () => {
  const { service, loadPage } = setUp([installed({ name: "zeta" }), installed({ id: "q", name: "Alpha" })]);
  expect(service.getPluginLoadStatus("p").loading).toBe(true);
  await service.loadEnabledPlugins();
  await loadPage(["1"], true);
  expect(service.$host.get()).toBeNull();
  expect(service.getPluginLoadStatus("p")).toEqual({ loading: false, error: null });
  expect(service.$pluginsInfo.get().map(({ name }) => name)).toEqual(["Alpha", "zeta"]);
  expect(
    await service.getPostComposerInit({ kind: "post", replyTo: null, replyRoot: null, quotedPost: null }),
  ).toBe(null);
});

test("the first page of a feed shows without waiting for a slow filter, whose verdicts then take effect", async () => {
  const { service, dataLayer, loadPage, getHidden } = setUp();
  await service.loadEnabledPlugins();
  const verdicts = addFilter(service);
  vi.useFakeTimers();

  const first = loadPage(["1", "2"], true);
  await vi.advanceTimersByTimeAsync(10);
  verdicts[0]?.({ 1: false, 2: false });
  await first;
  expect(getHidden()).toEqual({ 1: false, 2: false });

  const second = loadPage(["2", "3"], true);
  await vi.advanceTimersByTimeAsync(100);
  await second;
  expect(getHidden()).toEqual({ 2: false });

  dataLayer.dataStore.$feeds.set(FEED, { feed: [], cursor: "next" });
  const next = loadPage(["4"], false);
  await vi.advanceTimersByTimeAsync(1000);
  verdicts[2]?.({ 4: false });
  await next;
  verdicts[1]?.({ 3: false });
  await vi.advanceTimersByTimeAsync(0);
  expect(getHidden()).toEqual({ 3: false, 4: false });
});

test("a feed is judged again when a filter has started, and when it has ended", async () => {
  const { service, dataLayer, loadPage, getHidden } = setUp();
  await loadPage(["1"], false);
  dataLayer.dataStore.$feeds.set(FEED, { feed: [{ post: { uri: "1" } } as FeedViewPost], cursor: "next" });
  const { feedFilters } = (await service.requireHost()).contributions;
  const call = async () => ({ 1: false });
  const filter = new PluginHandler({ pluginId: "p", whenReady: Promise.resolve(), call }, 0);
  feedFilters.add(filter);
  await vi.waitFor(() => expect(getHidden()).toEqual({ 1: false }));
  feedFilters.delete(filter);
  await vi.waitFor(() => expect(getHidden()).toEqual({}));
});

test("verdicts on a page that was loaded again are dropped", async () => {
  const { service, loadPage, getHidden } = setUp();
  await service.loadEnabledPlugins();
  const verdicts = addFilter(service);
  vi.useFakeTimers();
  const old = loadPage(["1"], true);
  const newer = loadPage(["1"], true);
  await vi.advanceTimersByTimeAsync(0);
  verdicts[1]?.({});
  await newer;
  verdicts[0]?.({ 1: false });
  await old;
  expect(getHidden()).toEqual({});
});

test("the address that switches all plugins off does so for good, and starts none", async () => {
  const { service } = setUp([installed({ enabled: true }), installed({ id: "q" })]);
  const address = location.href;
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(true);
  history.replaceState(null, "", "?disable-plugins&q=cats");
  try {
    await service.loadEnabledPlugins();
    expect(location.search).toBe("?q=cats");
    expect(confirm).toHaveBeenCalledOnce();
  } finally {
    history.replaceState(null, "", address);
    confirm.mockRestore();
  }
  expect(service.$installedPlugins.get().map(({ enabled }) => enabled)).toEqual([false, false]);
  expect(document.querySelector("iframe[sandbox]")).toBeNull();
});

test("a plugin that was switched off elsewhere ends here too", async () => {
  const { service } = setUp([installed({ enabled: true }), installed({ id: "q", enabled: true })]);
  const { sourceProvider, pluginBridge, prefManager } = await service.requireHost();
  await prefManager.getInstalledPlugins();
  vi.spyOn(sourceProvider, "getManifest").mockReturnValue(new Promise(() => {}));
  const isStarting = (pluginId: string) => pluginBridge.$loadStatuses.get(pluginId).loading;
  for (const pluginId of ["p", "q"]) void pluginBridge.loadPlugin(pluginId, "1.0.0", `ann/${pluginId}`);
  await prefManager.setPluginDisabled("p");
  await vi.waitFor(() => expect(["p", "q"].map(isStarting)).toEqual([false, true]));
});
