import { holdPluginModals } from "./pluginModals.ts";
import { holdPluginStyles } from "./pluginStylesLoader.ts";
import { holdPluginToasts } from "./pluginToasts.ts";

/** No plugin can cover or change what the user sees until the function that this returns is called. */
export function holdPlugins(): () => void {
  const releases = [holdPluginStyles(), holdPluginToasts(), holdPluginModals()];
  return () => {
    for (const release of releases) release();
  };
}
