import { isPassing, waitToAskAgain } from "../../network/api.ts";
import type { PluginBridge } from "../sandbox/pluginBridge.ts";
import type { PluginPreferencesManager } from "./pluginPreferencesManager.ts";

/** What kept the plugin from starting, when that passes by itself: its files or the SDK could not be had. */
export function findPassingFailure(error: unknown): unknown {
  let failure = error;
  while (failure instanceof Error && !isPassing(failure)) failure = failure.cause;
  return failure instanceof Error ? failure : null;
}

/** Until the plugin runs, or the user has switched it off or started it in another way. */
export async function startWhenAnswered(
  { bridge, prefManager }: { bridge: PluginBridge; prefManager: PluginPreferencesManager },
  pluginId: string,
  firstError: unknown,
): Promise<void> {
  let failure = findPassingFailure(firstError);
  while (failure) {
    await waitToAskAgain(failure);
    const entry = await prefManager.getInstalledPlugin(pluginId);
    if (!entry?.enabled) return;
    try {
      await bridge.loadPlugin(pluginId, entry.version, entry.repo);
      return;
    } catch (error) {
      failure = findPassingFailure(error);
    }
  }
}
