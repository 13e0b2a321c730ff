import { holdPluginModals } from "./drawing/pluginModals.ts";
import { holdPluginStyles } from "./drawing/pluginStylesLoader.ts";
import { holdPluginToasts } from "./drawing/pluginToasts.ts";

/** No plugin can cover or change what the user sees until the function that this returns is called. */
export function holdPlugins(): () => void {
  const releases = [holdPluginStyles(), holdPluginToasts(), holdPluginModals()];
  return () => {
    for (const release of releases) release();
  };
}
