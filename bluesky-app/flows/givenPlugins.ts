import type { Page } from "playwright-core";
import { openClient } from "../../tools/flow.ts";

/** The files of a plugin; the manifest may leave out what doesn't matter. */
export interface GivenPlugin {
  main: string;
  manifest?: Record<string, unknown>;
  styles?: string;
}

const INSTALLED_PLUGINS = "app.bsky.actor.defs#tavrelInstalledPluginsPref";
const PLUGIN_SETTINGS = "app.bsky.actor.defs#tavrelPluginSettingsPref";
const PREFERENCES = "**/app.bsky.actor.{get,put}Preferences";

/**
 * Opens the client for an account that has these plugins installed and no others, in this tab and in further ones. Neither they nor what is changed here reach the
 * practice network, so the account stays as others left it.
 */
export async function openWithPlugins(
  plugins: Record<string, GivenPlugin>,
  { account, path = "/" }: { account: string; path?: string },
): Promise<Page> {
  const page = await openClient({ account, path: "/version.json" });
  let stored: Promise<{ $type: string }[]> | null = null;
  let preferences: unknown[] | null = null;
  const installed = Object.entries(plugins).map(([id, { manifest = {} }]) => ({
    id,
    name: id,
    version: "1.0.0",
    repo: `given/${id}`,
    enabled: true,
    permissions: manifest.permissions ?? {},
  }));
  await page.context().route(PREFERENCES, async (route) => {
    if (route.request().method() === "POST") {
      preferences = route.request().postDataJSON().preferences;
      return route.fulfill({ status: 200 });
    }
    // Asked once, and answered for good: a page may be left while the server still thinks.
    stored ??= route.fetch().then(async (response) => (await response.json()).preferences);
    preferences ??= [
      ...(await stored).filter(({ $type }) => ![INSTALLED_PLUGINS, PLUGIN_SETTINGS].includes($type)),
      { $type: INSTALLED_PLUGINS, plugins: installed },
    ];
    return route.fulfill({ headers: { "access-control-allow-origin": "*" }, json: { preferences } });
  });
  await page.context().route("**/given/*/refs/tags/1.0.0/*", (route) => {
    const [id = "", , , , file = ""] = route.request().url().split("/given/")[1]?.split("/") ?? [];
    const plugin = plugins[id];
    const files: Record<string, string | undefined> = {
      "manifest.json": JSON.stringify({ id, name: id, version: "1.0.0", ...plugin?.manifest }),
      "main.js": plugin?.main,
      "styles.css": plugin?.styles,
    };
    const headers = { "access-control-allow-origin": "*" };
    const body = files[file];
    return body === undefined ? route.fulfill({ status: 404, headers }) : route.fulfill({ body, headers });
  });
  await page.goto(path);
  return page;
}
