import type { PluginManifest } from "../catalogue/pluginManifest.ts";
import type { PluginPreferencesManager } from "../installing/pluginPreferencesManager.ts";
import { mayPluginInterrupt, turnPluginAway } from "../pluginUses.ts";
import { type ActionScope, Permissions, type StoredPermissions } from "./permissions.ts";
import { showPluginFetchPermissionModal } from "./pluginPermissionModals.ts";

export interface PermissionsUpdate {
  permissions: Permissions;
  /** What the user has to be asked for; null when that is nothing. */
  permissionsDiff: StoredPermissions | null;
}

/** What each plugin may do now: what its manifest asked for, and what the user allowed it later. */
export class PluginPermissionsManager {
  readonly #prefManager: PluginPreferencesManager;
  readonly #askForOrigin: typeof showPluginFetchPermissionModal;
  /** The user is being asked for these plugins. */
  readonly #promptingPlugins = new Set<string>();

  constructor(prefManager: PluginPreferencesManager, askForOrigin = showPluginFetchPermissionModal) {
    this.#prefManager = prefManager;
    this.#askForOrigin = askForOrigin;
  }

  getPermissionsForPlugin(pluginId: string): Permissions {
    const stored = this.getStoredPermissions(pluginId);
    return stored.allowsUserFetch()
      ? stored.withFetchOrigins(this.getUserGrantedFetchOrigins(pluginId))
      : stored;
  }

  getStoredPermissions(pluginId: string): Permissions {
    return Permissions.parse(this.#prefManager.$installedPlugin.get(pluginId)?.permissions);
  }

  getManifestPermissions(manifest: PluginManifest): Permissions {
    return Permissions.fromManifest(manifest);
  }

  /** Compared with what was asked for at the installation, so that the user sees what a new version takes for good. */
  getPermissionsUpdate(pluginId: string, manifest: PluginManifest): PermissionsUpdate {
    const permissions = this.getManifestPermissions(manifest);
    return { permissions, permissionsDiff: this.getStoredPermissions(pluginId).diff(permissions) };
  }

  getUserGrantedFetchOrigins(pluginId: string): string[] {
    return this.#prefManager.getUserGrantedFetchOrigins(pluginId);
  }
  hasUserGrantedFetchOrigins(pluginId: string): boolean {
    return this.getUserGrantedFetchOrigins(pluginId).length > 0;
  }

  requireActionPermission({ pluginId }: { pluginId: string }, scope: ActionScope): void {
    if (!this.getPermissionsForPlugin(pluginId).allowsAction(scope))
      throw new Error(`"${pluginId}" does not have "${scope}" action permission`);
  }

  /** Asks the user, one question a plugin at a time. Resolves to whether the address's host may be reached. */
  async requestFetchPermission(pluginId: string, address: string): Promise<boolean> {
    if (!this.getStoredPermissions(pluginId).allowsUserFetch())
      throw new Error(`"${pluginId}" does not have the "userFetch" permission`);
    const origin = Permissions.normalizeFetchOrigin(address);
    if (!origin) return false;
    if (this.getPermissionsForPlugin(pluginId).hasFetchPattern(origin)) return true;
    if (this.#promptingPlugins.has(pluginId) || !mayPluginInterrupt(pluginId)) return false;
    this.#promptingPlugins.add(pluginId);
    try {
      const pluginName = this.#prefManager.$installedPlugin.get(pluginId)?.name ?? null;
      if (!(await this.#askForOrigin({ pluginName, origin }))) {
        turnPluginAway(pluginId);
        return false;
      }
    } finally {
      this.#promptingPlugins.delete(pluginId);
    }
    await this.#prefManager.addUserGrantedFetchOrigin(pluginId, origin);
    return true;
  }

  async revokeUserGrantedFetchOrigin(pluginId: string, origin: string): Promise<void> {
    await this.#prefManager.removeUserGrantedFetchOrigin(pluginId, origin);
  }
}
