import { Signal, untrack } from "../../core/signals.ts";
import { compareVersions } from "../../core/utils.ts";
import type { InstalledPlugin } from "../../core/wire.ts";
import type { PluginListings } from "../catalogue/pluginListings.ts";
import type { PluginManifest, SourceProvider } from "../catalogue/sourceProvider.ts";
import type { Permissions } from "../permissions/permissions.ts";
import { PermissionsDeclinedError } from "../permissions/permissionsDeclinedError.ts";
import type * as Prompts from "../permissions/pluginPermissionModals.ts";
import type { PluginPermissionsManager } from "../permissions/pluginPermissionsManager.ts";
import { isWithinReach } from "../pluginNames.ts";
import type { PluginBridge } from "../sandbox/pluginBridge.ts";
import type { PluginBinaryCache, PluginCache } from "./pluginCaches.ts";
import type { PluginLocalData } from "./pluginLocalData.ts";
import type { PluginPreferencesManager } from "./pluginPreferencesManager.ts";
import { parseRepoUrl } from "./repoUrls.ts";
import { findPassingFailure, startWhenAnswered } from "./startWhenAnswered.ts";

export interface UpdateSummary {
  updated: string[];
  failed: string[];
  declined: string[];
}
export type UpdateResult = { updated: false } | { updated: true; version: string };

export interface InstallationServices {
  bridge: PluginBridge;
  prefManager: PluginPreferencesManager;
  permissionsManager: PluginPermissionsManager;
  sourceProvider: SourceProvider;
  listings: PluginListings;
  localDataStore: PluginLocalData;
  binaryCache: PluginBinaryCache;
  pluginCache: PluginCache;
  /** Both resolve to true only when the user agrees. */
  askToInstall: typeof Prompts.showPluginInstallPermissionsModal;
  askToUpdate: typeof Prompts.showPluginUpdatePermissionsModal;
}

interface PluginOrigin extends Pick<InstalledPlugin, "repo" | "isUnregistered"> {
  permissions: Permissions;
}

const isNewer = (version: string, than: string) => compareVersions(version, than) > 0;

/** Installs, updates, enables and removes plugins. What has to be granted is asked before anything is written. */
export class PluginInstallation {
  /** Newer versions by plugin; null until they were looked for. */
  readonly $availableUpdates = new Signal.State<ReadonlyMap<string, string> | null>(null);
  readonly #services: InstallationServices;

  constructor(services: InstallationServices) {
    this.#services = services;
  }

  async installPlugin(pluginId: string): Promise<void> {
    const repo = await this.#services.listings.requireRepo(pluginId);
    await this.#refuseInstalled(pluginId);
    const manifest = await this.#getManifest(() =>
      this.#services.sourceProvider.getLiveManifest(pluginId, repo),
    );
    await this.#install(manifest, { repo, permissions: await this.#askToInstall(manifest) });
  }

  async installUnregisteredPlugin(address: string): Promise<{ id: string; name: string }> {
    const repo = parseRepoUrl(address);
    if (!repo) throw new Error("Invalid repo URL: must be a GitHub or Tangled repo");
    const manifest = await this.#getManifest(() =>
      this.#services.sourceProvider.getLiveManifestFromRepo(repo),
    );
    const { id, name } = manifest;
    const permissions = await this.#askToInstall(manifest);
    if (await this.#services.listings.find(id))
      throw new Error(`Plugin ${id} is in the registry; install it from there`);
    await this.#install(manifest, { repo, permissions, isUnregistered: true });
    return { id, name };
  }

  async #refuseInstalled(pluginId: string): Promise<void> {
    if (await this.#services.prefManager.getInstalledPlugin(pluginId))
      throw new Error(`Plugin ${pluginId} already installed`);
  }

  async #getManifest(load: () => Promise<PluginManifest>): Promise<PluginManifest> {
    try {
      return await load();
    } catch (error) {
      console.error("Failed to fetch manifest", error);
      throw new Error("Failed to fetch manifest", { cause: error });
    }
  }

  async #askToInstall(manifest: PluginManifest): Promise<Permissions> {
    const permissions = this.#services.permissionsManager.getManifestPermissions(manifest);
    if (
      !permissions.isEmpty() &&
      !(await this.#services.askToInstall({ pluginName: manifest.name, permissions }))
    )
      throw new PermissionsDeclinedError();
    return permissions;
  }

  async #install(manifest: PluginManifest, origin: PluginOrigin): Promise<void> {
    const { id } = manifest;
    // Asked again: the consent may have taken its time.
    await this.#refuseInstalled(id);
    const entry = createPluginEntry(manifest, origin);
    const isNew = await this.#services.prefManager.addInstalledPlugin(entry);
    try {
      await this.#load(entry);
    } catch (error) {
      console.error(`Failed to load plugin ${id}`, error);
      if (isNew) {
        await this.#services.prefManager.removeInstalledPlugin(id);
        // Its author may mend the release, and the next try has to get that.
        await this.reconcileFileCache();
      }
      throw error;
    }
  }

  #load({ id, version, repo }: InstalledPlugin): Promise<unknown> {
    return this.#services.bridge.loadPlugin(id, version, repo);
  }

  /** Ends the plugin with a change to the list. It goes on when that fails, and also one started meanwhile ends. */
  async #endWith(pluginId: string, change: () => Promise<void>): Promise<void> {
    const { bridge, prefManager } = this.#services;
    await bridge.unloadPlugin(pluginId);
    try {
      await change();
    } catch (error) {
      const entry = await prefManager.getInstalledPlugin(pluginId);
      if (entry?.enabled)
        void this.#load(entry).catch((failure) => startWhenAnswered(this.#services, pluginId, failure));
      throw error;
    }
    await bridge.unloadPlugin(pluginId);
  }

  /** When only the network was in the way, the plugin starts once that is back. */
  async #reload({ id, version, repo }: InstalledPlugin): Promise<void> {
    try {
      await this.#services.bridge.reloadPlugin(id, version, repo);
    } catch (error) {
      void startWhenAnswered(this.#services, id, error);
      throw error;
    }
  }

  /** Once the plugin has gone from the list nobody can ask again, so every other step is tried. */
  async uninstallPlugin(pluginId: string): Promise<void> {
    const { prefManager, localDataStore, binaryCache } = this.#services;
    await this.#endWith(pluginId, () => prefManager.removeInstalledPlugin(pluginId));
    this.#forgetUpdate(pluginId);
    const failures: unknown[] = [];
    for (const clear of [() => localDataStore.clear(pluginId), () => binaryCache.clear(pluginId)]) {
      try {
        await clear();
      } catch (error) {
        failures.push(error);
      }
    }
    await this.reconcileFileCache();
    if (failures.length > 0) throw failures[0];
  }

  /** Keeps the files of all installed plugins, also of disabled ones, and no others. It can wait when it fails. */
  async reconcileFileCache(): Promise<void> {
    const { prefManager, sourceProvider, pluginCache } = this.#services;
    try {
      const plugins = await prefManager.getInstalledPlugins();
      const addresses = await Promise.all(
        plugins.map(({ id, version, repo }) => sourceProvider.getCacheUrls(id, version, repo)),
      );
      await pluginCache.reconcile(addresses.flat());
    } catch (error) {
      console.warn("[plugins] could not clean up the file cache", error);
    }
  }

  async enablePlugin(pluginId: string): Promise<void> {
    const { prefManager } = this.#services;
    await prefManager.setPluginEnabled(pluginId);
    const entry = await prefManager.getInstalledPlugin(pluginId);
    if (!entry) return;
    try {
      await this.#load(entry);
    } catch (error) {
      await prefManager.setPluginDisabled(pluginId);
      throw error;
    }
  }

  disablePlugin(pluginId: string): Promise<void> {
    return this.#endWith(pluginId, () => this.#services.prefManager.setPluginDisabled(pluginId));
  }

  async checkForUpdates(): Promise<ReadonlyMap<string, string>> {
    const { listings, prefManager, sourceProvider } = this.#services;
    // A plugin may have moved to another repository.
    await listings.load();
    const plugins = (await prefManager.getInstalledPlugins()).filter(isWithinReach);
    const versions = await Promise.all(
      plugins.map(async ({ id, repo }) => {
        const manifest = await sourceProvider.getLiveManifest(id, repo).catch(() => null);
        return [id, manifest?.version] as const;
      }),
    );
    // Compared with what is installed by now: a plugin may have been updated meanwhile.
    const installed = new Map(
      (await prefManager.getInstalledPlugins()).map(({ id, version }) => [id, version]),
    );
    const updates = new Map<string, string>();
    for (const [id, version] of versions) {
      const current = installed.get(id);
      if (version !== undefined && current !== undefined && isNewer(version, current))
        updates.set(id, version);
    }
    const isIncomplete = versions.some(([, version]) => version === undefined);
    if (updates.size === 0 && isIncomplete)
      throw new Error("Some plugins could not be asked for their version");
    this.$availableUpdates.set(updates);
    return updates;
  }

  #forgetUpdate(pluginId: string): void {
    const updates = new Map(untrack(() => this.$availableUpdates.get()));
    if (updates.delete(pluginId)) this.$availableUpdates.set(updates);
  }

  /** Null when the plugin isn't installed. */
  async updatePlugin(pluginId: string): Promise<UpdateResult | null> {
    const { prefManager, sourceProvider, permissionsManager } = this.#services;
    const entry = await prefManager.getInstalledPlugin(pluginId);
    if (!entry) return null;
    const manifest = await sourceProvider.getLiveManifest(pluginId, entry.repo);
    const { name, version } = manifest;
    if (!isNewer(version, entry.version)) {
      // An earlier update may have come no further than the list.
      if (entry.enabled) await this.#load(entry);
      this.#forgetUpdate(pluginId);
      return { updated: false };
    }
    const { permissions, permissionsDiff } = permissionsManager.getPermissionsUpdate(pluginId, manifest);
    // With the name of another plugin it would get what the user trusts that one with.
    const newName = name === entry.name ? null : name;
    if (
      (permissionsDiff || newName !== null) &&
      !(await this.#services.askToUpdate({
        pluginName: entry.name,
        pluginVersion: version,
        newName,
        permissionsDiff: permissionsDiff ?? {},
      }))
    )
      throw new PermissionsDeclinedError();
    // Authors name a version before they release it; what works must not end for files that can't be had.
    const getFonts = async () => {
      const { fonts = [] } = await sourceProvider.getManifest(pluginId, version, entry.repo);
      await Promise.all(fonts.map(({ file }) => sourceProvider.getFont(pluginId, version, entry.repo, file)));
    };
    await Promise.all([
      getFonts(),
      sourceProvider.getSource(pluginId, version, entry.repo),
      sourceProvider.getStyles(pluginId, version, entry.repo),
    ]);
    await prefManager.updateInstalledPlugin(pluginId, (current) => {
      const { author, description, userGrantedFetchOrigins, ...kept } = current;
      const updated = { ...kept, ...describePlugin(manifest, permissions) };
      // A later version that asks for them again starts with none.
      return permissions.allowsUserFetch() && userGrantedFetchOrigins
        ? { ...updated, userGrantedFetchOrigins }
        : updated;
    });
    const updated = await prefManager.getInstalledPlugin(pluginId);
    if (updated?.enabled) await this.#reload({ ...updated, version });
    this.#forgetUpdate(pluginId);
    return { updated: true, version };
  }

  /** One after another, so that the user is asked one question at a time. */
  async updateAllPlugins(): Promise<UpdateSummary> {
    const summary: UpdateSummary = { updated: [], failed: [], declined: [] };
    for (const pluginId of [...(untrack(() => this.$availableUpdates.get())?.keys() ?? [])]) {
      try {
        const result = await this.updatePlugin(pluginId);
        if (result?.updated) summary.updated.push(pluginId);
      } catch (error) {
        if (error instanceof PermissionsDeclinedError) {
          summary.declined.push(pluginId);
          continue;
        }
        console.error(`Failed to update plugin ${pluginId}`, error);
        summary.failed.push(pluginId);
      }
    }
    return summary;
  }

  /** A plugin that can't be started again is switched off, unless its files are only out of reach. */
  async reloadPlugins(): Promise<void> {
    const { prefManager } = this.#services;
    const plugins = (await prefManager.getInstalledPlugins()).filter(
      (plugin) => plugin.enabled === true && isWithinReach(plugin),
    );
    const results = await Promise.allSettled(
      plugins.map(async (plugin) => {
        try {
          await this.#reload(plugin);
        } catch (error) {
          if (!findPassingFailure(error)) await prefManager.setPluginDisabled(plugin.id);
          throw error;
        }
      }),
    );
    const failure = results.find((result) => result.status === "rejected");
    if (failure) throw failure.reason;
  }
}

function describePlugin({ name, version, author, description }: PluginManifest, permissions: Permissions) {
  return {
    name,
    version,
    ...(author === undefined ? {} : { author }),
    ...(description === undefined ? {} : { description }),
    permissions: permissions.toJSON(),
  };
}

export function createPluginEntry(
  manifest: PluginManifest,
  { permissions, ...origin }: PluginOrigin,
): InstalledPlugin {
  return { id: manifest.id, ...describePlugin(manifest, permissions), ...origin, enabled: true };
}
