import { html } from "lit-html";
import { showToast } from "../core/page/toasts.ts";
import { takeDistress } from "../core/pageLife/distressReloads.ts";
import type { NodeToken, RichTextToken } from "../core/richText/richTextHelpers.ts";
import type { Router } from "../core/router.ts";
import { ReactiveStore, Signal, untrack } from "../core/signals.ts";
import { loadOnce, noop, unique, withTimeout } from "../core/utils.ts";
import type { FeedViewPost, InstalledPlugin, PostView, Profile } from "../core/wire.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import type { HiddenFeedItemsStore } from "../dataLayer/hiddenFeedItemsStore.ts";
import type { PreferencesProvider } from "../dataLayer/preferencesProvider.ts";
import { askUntilAnswered, loadNeededModule } from "../network/api.ts";
import type { IdentityResolver } from "../network/atproto.ts";
import type { AuthSession } from "../network/auth.ts";
import type { Constellation } from "../network/constellation.ts";
import type {
  PluginMenuItem,
  PostMenuContext,
  ProfilePlugins,
  RichTextContext,
  SlotRegistration,
} from "../ui/drawing/collaborators.ts";
import type { PluginManifest } from "./catalogue/sourceProvider.ts";
import type { PluginPage, SettingTab } from "./contributions/contributions.ts";
import type { ComposerText } from "./contributions/pluginEvents.ts";
import { replaceVerdicts } from "./contributions/verdicts.ts";
import type { PluginRenderer } from "./drawing/pluginRenderer.ts";
import type { PluginRenderContext } from "./drawing/renderContext.ts";
import type { UpdateResult, UpdateSummary } from "./installing/pluginInstallation.ts";
import type { PluginPermissionsManager } from "./permissions/pluginPermissionsManager.ts";
import type { PluginHost } from "./pluginHost.ts";
import { isWithinReach, sortByName } from "./pluginNames.ts";
import type { ComposerStart } from "./protocol.ts";

export { PermissionsDeclinedError } from "./permissions/permissionsDeclinedError.ts";

/** Longest wait of a feed and of the composer for plugins that are still starting. */
const INITIAL_PLUGIN_LOAD_TIMEOUT_MS = 3000;
/**
 * The first page of a feed is what the reader waits for, so it waits for running plugins no longer than this, and for
 * starting ones not at all; their verdicts take effect when they come. Later pages are loaded ahead, where a wait is
 * not seen.
 */
const FIRST_PAGE_PATIENCE_MS = 75;

const DISABLE_PLUGINS_QUERY_PARAM = "disable-plugins";
const PLUGIN_PREVIEW_QUERY_PARAM = "plugin-preview";
const NO_FACET_TYPES: ReadonlySet<string> = new Set();

const MAX_PREVIEWS = 10;
const readPreviewIds = (query: URLSearchParams): string[] =>
  unique(
    query
      .getAll(PLUGIN_PREVIEW_QUERY_PARAM)
      .flatMap((value) => value.split(","))
      .map((id) => id.trim())
      .filter(Boolean),
  ).slice(0, MAX_PREVIEWS);

interface LoadedPage {
  feedURI: string;
  feed: { feed: readonly FeedViewPost[] };
  reload: boolean;
}
export interface PluginInfo {
  id: string;
  name: string;
  description: string | undefined;
  version: string;
  author: string | undefined;
  enabled: boolean;
  /** The plugin has settings of its own. */
  hasSettings: boolean;
  /** The user has let it reach addresses that can be taken back. */
  hasSystemSettings: boolean;
}

/**
 * The client's one door to plugins. The machinery behind it is loaded for who has plugins or looks at them; for
 * everybody else every question has a quick and empty answer.
 */
export class PluginService extends ReactiveStore implements ProfilePlugins {
  readonly $host = new Signal.State<PluginHost | null>(null);
  readonly $initialLoadComplete = new Signal.State(false);
  readonly $installedPlugins: Signal.Computed<InstalledPlugin[]>;
  readonly $pluginsInfo: Signal.Computed<PluginInfo[]>;
  readonly $richTextTransformsVersion = new Signal.Computed(
    () => this.$host.get()?.richTextDispatcher.$version.get() ?? 0,
  );
  readonly $registryListings = new Signal.Computed(
    () => this.$host.get()?.listings.$registryListings.get() ?? null,
  );
  readonly $availableUpdates = new Signal.Computed(
    () => this.$host.get()?.installation.$availableUpdates.get() ?? null,
  );
  readonly $slots = {
    get: (name: string) => this.$host.get()?.slotDispatcher.$slots.get(name) ?? null,
  };
  readonly $settingTabs = {
    get: (pluginId: string): SettingTab | null =>
      this.$host.get()?.contributions.$settingTabs.get(pluginId) ?? null,
  };
  readonly #$areLeftOut = new Signal.State(false);
  isPreviewMode = false;
  renderContext: PluginRenderContext | null = null;

  readonly #preferencesProvider: PreferencesProvider;
  readonly #session: AuthSession | null;
  readonly #dataLayer: DataLayer;
  readonly #hiddenFeedItemsStore: HiddenFeedItemsStore;
  /** The machinery, loaded when it is first needed. */
  readonly requireHost: () => Promise<PluginHost>;
  #endInitialLoad: () => void = noop;
  readonly #initialLoad = new Promise<void>((resolve) => {
    this.#endInitialLoad = resolve;
  });
  /** The newest first page of each feed; verdicts on an older one come too late. */
  readonly #newestPages = new Map<string, LoadedPage>();

  constructor(
    preferencesProvider: PreferencesProvider,
    session: AuthSession | null,
    dataLayer: DataLayer,
    hiddenFeedItemsStore: HiddenFeedItemsStore,
    router: Router,
    constellation: Constellation,
    identityResolver: IdentityResolver,
  ) {
    super("pluginService");
    this.#preferencesProvider = preferencesProvider;
    this.#session = session;
    this.#dataLayer = dataLayer;
    this.#hiddenFeedItemsStore = hiddenFeedItemsStore;
    this.requireHost = loadOnce(async () => {
      const { PluginHost } = await loadNeededModule(() => import("./pluginHost.ts"));
      const host = new PluginHost({
        preferencesProvider,
        session,
        dataLayer,
        hiddenFeedItemsStore,
        router,
        constellation,
        identityResolver,
        getRenderContext: () => this.renderContext,
      });
      this.$host.set(host);
      return host;
    });
    this.$installedPlugins = new Signal.Computed(
      () => preferencesProvider.$preferences.get()?.getInstalledPlugins() ?? [],
    );
    this.$pluginsInfo = new Signal.Computed(() => this.#describePlugins());
    dataLayer.on("feedLoaded", (page) => this.#filterPage(page as LoadedPage));
  }

  setRenderContext(context: PluginRenderContext): void {
    this.renderContext = context;
  }

  // Start

  /** Starts what is switched on, once; it is over for everybody who waits even when it fails. */
  readonly loadEnabledPlugins = loadOnce(async () => {
    let host: PluginHost | null;
    try {
      host = await this.#startPlugins(new URLSearchParams(location.search));
    } finally {
      this.$initialLoadComplete.set(true);
      this.#endInitialLoad();
    }
    await host?.installation.reconcileFileCache();
  });

  /** Null when nothing was to be started. */
  async #startPlugins(query: URLSearchParams): Promise<PluginHost | null> {
    // The whole start is repeated while nobody answers this; what follows happens once.
    const preferences = await this.#preferencesProvider.requirePreferences();
    const enabledIds = preferences
      .getInstalledPlugins()
      .filter(({ enabled }) => enabled)
      .map(({ id }) => id);
    if (query.has(DISABLE_PLUGINS_QUERY_PARAM) && (await this.#switchOffByAddress(enabledIds))) return null;
    const previewIds = readPreviewIds(query);
    if (previewIds.length > 0 && this.#session) {
      showToast("You must be logged out to view plugin preview links", { style: "warning", timeout: 5000 });
    }
    this.isPreviewMode = previewIds.length > 0 && !this.#session;
    if (enabledIds.length === 0 && !this.isPreviewMode) return null;
    if (takeDistress()) {
      this.#$areLeftOut.set(true);
      showToast(
        html`<span class="toast-with-link"
          >Plugins are off after three reloads.
          ${this.#session ? html`<a href="/plugins/installed">Manage plugins</a>` : ""}</span
        >`,
        { style: "warning", timeout: 15_000 },
      );
      return null;
    }
    const [host, { installPreviews, startEnabledPlugins }] = await askUntilAnswered(() =>
      Promise.all([this.requireHost(), loadNeededModule(() => import("./pluginStartup.ts"))]),
    );
    if (this.isPreviewMode) await installPreviews(host, previewIds);
    await startEnabledPlugins(host);
    return host;
  }

  /** Anybody can have written the link that led here, so the reader decides. False when the plugins stay on. */
  async #switchOffByAddress(enabledIds: readonly string[]): Promise<boolean> {
    const isWanted =
      enabledIds.length === 0 ||
      window.confirm("The address that you opened switches off all plugins. Do that now?");
    if (isWanted && enabledIds.length > 0) {
      await askUntilAnswered(async () =>
        (await this.requireHost()).prefManager.setPluginsDisabled(enabledIds),
      );
    }
    const url = new URL(location.href);
    if (url.searchParams.has(DISABLE_PLUGINS_QUERY_PARAM)) {
      url.searchParams.delete(DISABLE_PLUGINS_QUERY_PARAM);
      history.replaceState(history.state, "", url.href);
    }
    return isWanted;
  }

  async #whenInitialLoadEnds(): Promise<void> {
    if (untrack(() => this.$initialLoadComplete.get())) return;
    await withTimeout(() => this.#initialLoad, INITIAL_PLUGIN_LOAD_TIMEOUT_MS).catch(noop);
  }

  getPluginLoadStatus(pluginId: string): { loading: boolean; error: unknown } {
    const isStarting = !this.$initialLoadComplete.get();
    const status = this.$host.get()?.pluginBridge.$loadStatuses.get(pluginId);
    return { loading: isStarting || (status?.loading ?? false), error: status?.error ?? null };
  }

  /** Whether a plugin that is switched on was not started, for the user's sake. */
  isLeftOut(pluginId: string): boolean {
    return this.#$areLeftOut.get() && !this.$host.get()?.pluginBridge.isLoaded(pluginId);
  }

  #describePlugins(): PluginInfo[] {
    const plugins = this.$installedPlugins.get().filter(isWithinReach);
    return sortByName(plugins).map((plugin) => ({
      id: plugin.id,
      name: plugin.name,
      description: plugin.description,
      version: plugin.version,
      author: plugin.author,
      enabled: plugin.enabled,
      hasSettings: this.$settingTabs.get(plugin.id) !== null,
      hasSystemSettings: this.$host.get()?.permissionsManager.hasUserGrantedFetchOrigins(plugin.id) ?? false,
    }));
  }

  /** What runs for a visitor who has not installed it. */
  getPreviewPlugins(): PluginInfo[] {
    if (!this.$initialLoadComplete.get() || !this.isPreviewMode) return [];
    const bridge = this.$host.get()?.pluginBridge;
    return this.$pluginsInfo.get().filter(({ id }) => bridge?.isLoaded(id));
  }

  // Feeds

  /** A page is not shown before this has ended. */
  async #filterPage(page: LoadedPage): Promise<void> {
    const { feedURI, feed, reload } = page;
    const hiddenItems = this.#hiddenFeedItemsStore;
    const isFirst = reload || !this.#dataLayer.hasCachedFeed(feedURI);
    if (!isFirst) await this.#whenInitialLoadEnds();
    const host = untrack(() => this.$host.get());
    const verdicts = Promise.resolve(host?.feedFilters.judgePage(feedURI, feed) ?? {});
    if (isFirst) this.#newestPages.set(feedURI, page);
    const isCurrent = () => !isFirst || this.#newestPages.get(feedURI) === page;
    const hidden = isFirst
      ? await withTimeout(() => verdicts, FIRST_PAGE_PATIENCE_MS).catch(() => null)
      : await verdicts;
    if (!isCurrent()) return;
    if (hidden) {
      if (reload) hiddenItems.replace(feedURI, hidden);
      else if (Object.keys(hidden).length > 0) hiddenItems.merge(feedURI, hidden);
      return;
    }
    // Until the verdicts come, those from before hold for the posts that are still there.
    const posts = new Set(feed.feed.map(({ post }) => post.uri));
    const known = Object.entries(untrack(() => hiddenItems.get(feedURI)));
    hiddenItems.replace(feedURI, Object.fromEntries(known.filter(([uri]) => posts.has(uri))));
    void verdicts.then((late) => {
      if (isCurrent()) replaceVerdicts(hiddenItems, feedURI, feed.feed, late);
    });
  }

  // What running plugins add

  getSidebarItems(): PluginMenuItem[] {
    return [...(this.$host.get()?.contributions.sidebarItems ?? [])];
  }

  getPage(pluginId: string, pageId: string): PluginPage | null {
    return this.$host.get()?.contributions.$pages.get(`${pluginId}:${pageId}`) ?? null;
  }

  async getPostContextMenuItems(post: PostView, meta?: PostMenuContext): Promise<PluginMenuItem[]> {
    const events = untrack(() => this.$host.get())?.events;
    return events?.getMenuItems("post-context-menu", post, meta) ?? [];
  }

  async getProfileContextMenuItems(profile: Profile): Promise<PluginMenuItem[]> {
    const events = untrack(() => this.$host.get())?.events;
    return events?.getMenuItems("profile-context-menu", profile) ?? [];
  }

  /** The text that the composer starts with, or null when plugins leave that to the user. */
  async getPostComposerInit(start: ComposerStart): Promise<ComposerText | null> {
    await this.#whenInitialLoadEnds();
    const events = untrack(() => this.$host.get())?.events;
    return events?.getComposerText(start) ?? null;
  }

  getClaimedFacetTypes(): ReadonlySet<string> {
    return untrack(() => this.$host.get())?.richTextDispatcher.getClaimedFacetTypes() ?? NO_FACET_TYPES;
  }

  async transformRichTextTokens(
    tokens: readonly RichTextToken[],
    context: RichTextContext,
  ): Promise<RichTextToken[] | null> {
    const dispatcher = untrack(() => this.$host.get())?.richTextDispatcher;
    return dispatcher?.transformTokens(tokens, context) ?? null;
  }

  renderRichTextNodeToken(token: NodeToken, host: Element): Node | null {
    return untrack(() => this.$host.get())?.richTextDispatcher.renderNodeToken(token, host) ?? null;
  }

  getSlotRegistrations(name: string): SlotRegistration[] {
    return untrack(() => this.$host.get())?.slotDispatcher.getRegistrations(name) ?? [];
  }

  /** What the user has granted; null until a plugin runs. */
  get permissionsManager(): PluginPermissionsManager | null {
    return this.$host.get()?.permissionsManager ?? null;
  }

  getRenderer(pluginId: string): PluginRenderer | null {
    return untrack(() => this.$host.get())?.getRenderer(pluginId) ?? null;
  }

  // What users do with plugins

  async installPlugin(pluginId: string): Promise<void> {
    await (await this.requireHost()).installation.installPlugin(pluginId);
  }
  async installUnregisteredPlugin(address: string): Promise<{ id: string; name: string }> {
    return (await this.requireHost()).installation.installUnregisteredPlugin(address);
  }
  async uninstallPlugin(pluginId: string): Promise<void> {
    await (await this.requireHost()).installation.uninstallPlugin(pluginId);
  }
  async enablePlugin(pluginId: string): Promise<void> {
    await (await this.requireHost()).installation.enablePlugin(pluginId);
  }
  async disablePlugin(pluginId: string): Promise<void> {
    await (await this.requireHost()).installation.disablePlugin(pluginId);
  }
  async checkForUpdates(): Promise<ReadonlyMap<string, string>> {
    return (await this.requireHost()).installation.checkForUpdates();
  }
  async updatePlugin(pluginId: string): Promise<UpdateResult | null> {
    return (await this.requireHost()).installation.updatePlugin(pluginId);
  }
  async updateAllPlugins(): Promise<UpdateSummary> {
    return (await this.requireHost()).installation.updateAllPlugins();
  }
  async reloadPlugins(): Promise<void> {
    const { installation } = await this.requireHost();
    this.#$areLeftOut.set(false);
    await installation.reloadPlugins();
  }
  async loadRegistryListings(): Promise<void> {
    await (await this.requireHost()).listings.load();
  }
  async getLiveManifest(pluginId: string, repo: string | null): Promise<PluginManifest> {
    return (await this.requireHost()).sourceProvider.getLiveManifest(pluginId, repo);
  }
  async getReadme(pluginId: string, repo: string | null): Promise<string | null> {
    return (await this.requireHost()).sourceProvider.getReadme(pluginId, repo);
  }
}
