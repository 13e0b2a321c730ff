import type { IdentityResolver } from "../atproto.ts";
import type { AuthSession } from "../auth.ts";
import { PLUGIN_REGISTRY_URL } from "../config.ts";
import type { Constellation } from "../constellation.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import type { HiddenFeedItemsStore } from "../dataLayer/hiddenFeedItemsStore.ts";
import type { PreferencesProvider } from "../dataLayer/preferencesProvider.ts";
import type { Router } from "../router.ts";
import { effect, untrack } from "../signals.ts";
import { Slingshot } from "../slingshot.ts";
import { isDev } from "../utils.ts";
import type { PluginRenderContext } from "../viewContext.ts";
import { PluginContributions } from "./contributions.ts";
import { installHostMethods } from "./hostMethods.ts";
import { PluginBridge } from "./pluginBridge.ts";
import { PluginBinaryCache, PluginCache } from "./pluginCaches.ts";
import { PluginDataProvider } from "./pluginDataProvider.ts";
import { PluginEvents } from "./pluginEvents.ts";
import { PluginFeedFilters } from "./pluginFeedFilters.ts";
import { PluginInstallation } from "./pluginInstallation.ts";
import { PluginListings } from "./pluginListings.ts";
import { PluginLocalDataStore, PluginMemoryDataStore } from "./pluginLocalData.ts";
import {
  showPluginInstallPermissionsModal,
  showPluginUpdatePermissionsModal,
} from "./pluginPermissionModals.ts";
import { PluginPermissionsManager } from "./pluginPermissionsManager.ts";
import { PluginPreferencesManager } from "./pluginPreferencesManager.ts";
import { LocalPluginRegistry, RemotePluginRegistry } from "./pluginRegistries.ts";
import { PluginRenderer } from "./pluginRenderer.ts";
import { PluginRequests } from "./pluginRequests.ts";
import { PluginRichTextDispatcher } from "./pluginRichTextDispatcher.ts";
import { PluginSlotDispatcher } from "./pluginSlotDispatcher.ts";
import { PluginStylesLoader } from "./pluginStylesLoader.ts";
import { SourceProvider } from "./sourceProvider.ts";
import { TangledResolver } from "./tangledResolver.ts";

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
  readonly binaryCache = new PluginBinaryCache();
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
    const { contributions, slotDispatcher, pluginStylesLoader, pluginCache, binaryCache } = this;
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
    return new PluginRenderer(this.pluginBridge, pluginId, this.#getRenderContext());
  }
}
