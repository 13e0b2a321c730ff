import { PLUGIN_REGISTRY_URL } from "../core/config.ts";
import type { Router } from "../core/router.ts";
import { effect, untrack } from "../core/signals.ts";
import { isDev } from "../core/utils.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import type { HiddenFeedItemsStore } from "../dataLayer/hiddenFeedItemsStore.ts";
import type { PreferencesProvider } from "../dataLayer/preferencesProvider.ts";
import type { IdentityResolver } from "../network/atproto.ts";
import type { AuthSession } from "../network/auth.ts";
import type { Constellation } from "../network/constellation.ts";
import { Slingshot } from "../network/slingshot.ts";
import { PluginListings } from "./catalogue/pluginListings.ts";
import { LocalPluginRegistry, RemotePluginRegistry } from "./catalogue/pluginRegistries.ts";
import { SourceProvider } from "./catalogue/sourceProvider.ts";
import { TangledResolver } from "./catalogue/tangledResolver.ts";
import { PluginContributions } from "./contributions/contributions.ts";
import { PluginEvents } from "./contributions/pluginEvents.ts";
import { PluginFeedFilters } from "./contributions/pluginFeedFilters.ts";
import { PluginRichTextDispatcher } from "./contributions/pluginRichTextDispatcher.ts";
import { PluginSlotDispatcher } from "./contributions/pluginSlotDispatcher.ts";
import { PluginRenderer } from "./drawing/pluginRenderer.ts";
import { PluginStylesLoader } from "./drawing/pluginStylesLoader.ts";
import type { PluginRenderContext } from "./drawing/renderContext.ts";
import { PluginBinaryCache, PluginCache } from "./installing/pluginCaches.ts";
import { PluginInstallation } from "./installing/pluginInstallation.ts";
import { PluginLocalDataStore, PluginMemoryDataStore } from "./installing/pluginLocalData.ts";
import { PluginPreferencesManager } from "./installing/pluginPreferencesManager.ts";
import {
  showPluginInstallPermissionsModal,
  showPluginUpdatePermissionsModal,
} from "./permissions/pluginPermissionModals.ts";
import { PluginPermissionsManager } from "./permissions/pluginPermissionsManager.ts";
import { installHostMethods } from "./requests/hostMethods.ts";
import { PluginDataProvider } from "./requests/pluginDataProvider.ts";
import { PluginRequests } from "./requests/pluginRequests.ts";
import { PluginBridge } from "./sandbox/pluginBridge.ts";

export interface PluginHostOptions {
  preferencesProvider: PreferencesProvider;
  session: AuthSession | null;
  dataLayer: DataLayer;
  hiddenFeedItemsStore: HiddenFeedItemsStore;
  router: Router;
  constellation: Constellation;
  identityResolver: IdentityResolver;
  getRenderContext(): PluginRenderContext | null;
}

/** Everything that running plugins need, built once and only for who has plugins or looks at them. */
export class PluginHost {
  readonly pluginCache = new PluginCache();
  readonly pluginStylesLoader = new PluginStylesLoader();
  readonly slotDispatcher = new PluginSlotDispatcher();
  readonly richTextDispatcher = new PluginRichTextDispatcher((pluginId) => this.getRenderer(pluginId));
  readonly contributions = new PluginContributions({
    getRenderer: (pluginId) => this.getRenderer(pluginId),
    richTextDispatcher: this.richTextDispatcher,
    slotDispatcher: this.slotDispatcher,
  });
  readonly sourceProvider: SourceProvider;
  readonly pluginBridge: PluginBridge;
  readonly prefManager: PluginPreferencesManager;
  readonly permissionsManager: PluginPermissionsManager;
  readonly listings: PluginListings;
  readonly feedFilters: PluginFeedFilters;
  readonly events: PluginEvents;
  readonly installation: PluginInstallation;
  readonly #getRenderContext: () => PluginRenderContext | null;

  constructor(options: PluginHostOptions) {
    const { preferencesProvider, session, dataLayer, router, constellation, identityResolver } = options;
    const { contributions, slotDispatcher, pluginStylesLoader, pluginCache } = this;
    const binaryCache = new PluginBinaryCache(session?.did ?? null);
    const getRenderer = (pluginId: string) => this.getRenderer(pluginId);
    this.#getRenderContext = options.getRenderContext;
    this.sourceProvider = new SourceProvider(pluginCache, new TangledResolver(identityResolver));
    this.pluginBridge = new PluginBridge(this.sourceProvider, pluginStylesLoader);
    this.prefManager = new PluginPreferencesManager(preferencesProvider);
    effect(
      () => {
        // Other tabs and devices change the list as well.
        const enabledIds = new Set(this.prefManager.$enabledPlugins.get().map(({ id }) => id));
        untrack(() => this.pluginBridge.unloadOthers(enabledIds));
      },
      { runWhenHidden: true },
    );
    this.permissionsManager = new PluginPermissionsManager(this.prefManager);
    this.listings = new PluginListings({
      remoteRegistry: new RemotePluginRegistry(PLUGIN_REGISTRY_URL),
      localRegistry: isDev() ? new LocalPluginRegistry() : null,
      preferencesProvider,
    });
    this.feedFilters = new PluginFeedFilters(
      contributions.feedFilters,
      dataLayer,
      options.hiddenFeedItemsStore,
    );
    effect(
      () => {
        // Whenever one comes or goes, what is loaded has to be judged again.
        contributions.feedFilters.values();
        void this.feedFilters.refreshFeedFilters();
      },
      { runWhenHidden: true },
    );
    this.events = new PluginEvents({
      listeners: contributions.eventListeners,
      getRenderer,
      isRunning: (plugin) => this.pluginBridge.getInstance(plugin.pluginId) === plugin,
    });

    const localDataStore = session?.did ? new PluginLocalDataStore(session.did) : new PluginMemoryDataStore();
    const pluginRequests = new PluginRequests(dataLayer, session, this.permissionsManager);
    contributions.installTargets(this.pluginBridge);
    installHostMethods(this.pluginBridge, {
      isAuthenticated: session !== null,
      dataLayer,
      router,
      getRenderer,
      contributions,
      feedFilters: this.feedFilters,
      slotDispatcher,
      stylesLoader: pluginStylesLoader,
      prefManager: this.prefManager,
      permissionsManager: this.permissionsManager,
      localDataStore,
      binaryCache,
      pluginRequests,
    });
    new PluginDataProvider(
      dataLayer,
      pluginRequests,
      new Slingshot(),
      constellation,
      session,
    ).registerHostMethods(this.pluginBridge);
    this.installation = new PluginInstallation({
      bridge: this.pluginBridge,
      prefManager: this.prefManager,
      permissionsManager: this.permissionsManager,
      sourceProvider: this.sourceProvider,
      listings: this.listings,
      localDataStore,
      binaryCache,
      pluginCache,
      askToInstall: showPluginInstallPermissionsModal,
      askToUpdate: showPluginUpdatePermissionsModal,
    });
  }

  getRenderer(pluginId: string): PluginRenderer {
    const renderer = new PluginRenderer(this.pluginBridge, pluginId, this.#getRenderContext());
    const plugin = untrack(() => this.prefManager.$installedPlugin.get(pluginId));
    if (plugin) renderer.pluginName = plugin.name;
    return renderer;
  }
}
