import { Signal } from "../../core/signals.ts";
import type { InstalledPlugin } from "../../core/wire.ts";
import type { PreferencesProvider } from "../../dataLayer/preferencesProvider.ts";
import { isLocalPlugin, sortByName } from "../pluginNames.ts";
import type { PluginListing, PluginRegistry } from "./pluginRegistries.ts";

export interface CommunityPlugin extends PluginListing {
  installed: boolean;
}

/** The plugins that can be installed: from the community and, on an author's machine, from there. */
export class PluginListings {
  readonly $rawRegistryListings = new Signal.State<readonly PluginListing[] | null>(null);
  readonly $registryListings: Signal.Computed<CommunityPlugin[] | null>;
  readonly #remoteRegistry: PluginRegistry;
  readonly #localRegistry: PluginRegistry | null;
  readonly #preferencesProvider: PreferencesProvider;

  constructor({
    remoteRegistry,
    localRegistry,
    preferencesProvider,
  }: {
    remoteRegistry: PluginRegistry;
    localRegistry: PluginRegistry | null;
    preferencesProvider: PreferencesProvider;
  }) {
    this.#remoteRegistry = remoteRegistry;
    this.#localRegistry = localRegistry;
    this.#preferencesProvider = preferencesProvider;
    this.$registryListings = new Signal.Computed(() => {
      const listings = this.$rawRegistryListings.get();
      if (!listings) return null;
      const plugins = preferencesProvider.$preferences.get()?.getInstalledPlugins() ?? [];
      const installed = new Set(plugins.map(({ id }) => id));
      return sortByName(listings.map((listing) => ({ ...listing, installed: installed.has(listing.id) })));
    });
  }

  async load(): Promise<void> {
    const [remote, local] = await Promise.all([
      this.#remoteRegistry.getListings(),
      this.#localRegistry?.getListings() ?? [],
    ]);
    this.$rawRegistryListings.set([...remote, ...local]);
    await this._reconcileInstalledPluginRepos(remote);
  }

  /**
   * A plugin that has moved is followed: its next update comes from the new place. One that the registry didn't bring is
   * left alone: whoever registers its name later would have their code run with what the user granted to somebody else.
   */
  async _reconcileInstalledPluginRepos(listings: readonly PluginListing[]): Promise<void> {
    const repos = new Map(listings.flatMap(({ id, repo }) => (repo ? [[id, repo] as const] : [])));
    const hasMoved = ({ id, repo, isUnregistered }: InstalledPlugin) =>
      !isUnregistered && repos.has(id) && repos.get(id) !== repo;
    const preferences = await this.#preferencesProvider.requirePreferences();
    if (!preferences.getInstalledPlugins().some(hasMoved)) return;
    await this.#preferencesProvider.changePreferences((current) => {
      const plugins = current.getInstalledPlugins();
      if (!plugins.some(hasMoved)) return current;
      return current.setInstalledPlugins(
        plugins.map((plugin) =>
          hasMoved(plugin) ? { ...plugin, repo: repos.get(plugin.id) ?? plugin.repo } : plugin,
        ),
      );
    });
  }

  async find(pluginId: string): Promise<PluginListing | null> {
    return (
      (await this.#remoteRegistry.getListing(pluginId)) ??
      (await this.#localRegistry?.getListing(pluginId)) ??
      null
    );
  }

  /** A registry that can't be reached lists nothing here. */
  async findForPreview(pluginId: string): Promise<PluginListing | null> {
    for (const registry of [this.#remoteRegistry, this.#localRegistry]) {
      const listing = await registry?.getListing(pluginId).catch((error: unknown) => {
        console.warn("[plugins] could not read a registry", error);
        return null;
      });
      if (listing) return listing;
    }
    return null;
  }

  /** Null for a plugin of this machine. */
  async requireRepo(pluginId: string): Promise<string | null> {
    if (this.#localRegistry && isLocalPlugin(pluginId)) return null;
    const listing = await this.#remoteRegistry.getListing(pluginId);
    if (!listing?.repo) throw new Error(`unknown plugin: ${pluginId}`);
    return listing.repo;
  }
}
