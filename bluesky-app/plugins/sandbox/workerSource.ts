import { readEnv } from "../../core/env.ts";
import { loadOnce } from "../../core/utils.ts";
import { markIfPassing, requestFile } from "../catalogue/fileRequests.ts";
import { getErrorMessage } from "../protocol.ts";

/** The SDK's text could not be had: no plugin can start, whatever its own quality. */
export class PluginSdkError extends Error {
  override name = "PluginSdkError";
}

/** Before everything else, so that plugins share no channel of the browser's own. */
const REMOVE_SHARED_CHANNELS = `delete self.BroadcastChannel;
delete self.SharedWorker;`;

const DEFINE_MODULE = `self.module = { exports: {} };
self.require = (name) => {
  if (name === "@tavrel/tavrel-plugin") return TavrelPlugin;
  throw new Error(\`Cannot find module "\${name}"\`);
};`;

/** Plugins that register themselves leave nothing here. */
const REGISTER_PLUGIN = `if (module.exports?.default) module.exports.default.register();`;

/** One request serves all plugins. */
export const getSdkSource = loadOnce(async () => {
  try {
    const response = await requestFile(`/plugin-sdk/${readEnv().pluginSdkFileName}`);
    if (!response.ok) throw markIfPassing(new Error(`HTTP ${response.status}`), response);
    return await response.text();
  } catch (error) {
    throw new PluginSdkError(`Could not fetch plugin SDK: ${getErrorMessage(error)}`, { cause: error });
  }
});

/** All that a plugin's worker runs. A script may end in a comment, so each piece begins a line of its own. */
export async function wrapWorkerSource(source: string): Promise<string> {
  return [REMOVE_SHARED_CHANNELS, await getSdkSource(), DEFINE_MODULE, source, REGISTER_PLUGIN].join("\n");
}
