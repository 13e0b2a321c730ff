import { showToast } from "../core/page/toasts.ts";
import { groupBy } from "../core/utils.ts";
import { createPluginEntry } from "./installing/pluginInstallation.ts";
import { startWhenAnswered } from "./installing/startWhenAnswered.ts";
import type { PluginHost } from "./pluginHost.ts";
import { isWithinReach } from "./pluginNames.ts";

const showError = (message: string) => showToast(message, { style: "error", timeout: 5000 });

/** Whoever made the link must not speak to its visitors in the client's voice. */
const PLUGIN_ID = /^[\w-]{1,40}$/;

/** Runs a plugin for a visitor without an account; one that needs the user's consent for anything is not shown. */
async function installPreview(host: PluginHost, pluginId: string): Promise<void> {
  const { listings, sourceProvider, permissionsManager, prefManager } = host;
  const listing = await listings.findForPreview(pluginId);
  if (!listing) {
    showError(PLUGIN_ID.test(pluginId) ? `Plugin "${pluginId}" not found` : "Plugin not found");
    return;
  }
  const repo = listing.repo ?? null;
  try {
    const manifest = await sourceProvider.getLiveManifest(pluginId, repo);
    const permissions = permissionsManager.getManifestPermissions(manifest);
    if (!permissions.isEmpty()) {
      showError(`"${manifest.name}" can't be previewed because it requires user permissions.`);
      return;
    }
    await prefManager.addInstalledPlugin(createPluginEntry(manifest, { repo, permissions }));
  } catch (error) {
    console.error("Failed to fetch manifest for preview", error);
    showError(`Failed to load plugin "${pluginId}"`);
  }
}

/** One after another, in the order of the address. */
export async function installPreviews(host: PluginHost, pluginIds: readonly string[]): Promise<void> {
  for (const pluginId of pluginIds) await installPreview(host, pluginId);
}

/**
 * Starts the plugins that are switched on, all at once. What can't be started is told in one toast a reason, and tried
 * again where a server was out of reach.
 */
export async function startEnabledPlugins({ pluginBridge: bridge, prefManager }: PluginHost): Promise<void> {
  const plugins = (await prefManager.getEnabledPlugins()).filter(isWithinReach);
  const { erroredPlugins } = await bridge.loadPlugins(
    plugins.map(({ id, version, repo }) => ({ id, version, repo })),
  );
  for (const { pluginId, error } of erroredPlugins)
    void startWhenAnswered({ bridge, prefManager }, pluginId, error);
  const byMessage = groupBy(erroredPlugins, ({ error }) =>
    error instanceof Error && error.message ? error.message : "Unknown error",
  );
  for (const [message, failures] of byMessage) {
    showError(
      `Failed to load plugin(s): ${failures.map(({ pluginId }) => pluginId).join(", ")} - ${message}`,
    );
  }
}
