import { resolve } from "node:path";
import { readFolder, type SiteFiles } from "../../tools/build/site.ts";

const folder = resolve(import.meta.dirname, "../plugins-local");

/**
 * Plugins that somebody is writing run from the client's own site, where the client finds them on a developer's
 * machine. Their ids end in "__LOCAL", so that the published ones can stand beside them. The folder is the developer's.
 */
export async function writeLocalPlugins(files: SiteFiles): Promise<void> {
  const listings: object[] = [];
  for (const [path, content] of await readFolder(folder)) {
    const [, pluginId, file] = path.split("/");
    if (!pluginId || !file) continue;
    const id = `${pluginId}__LOCAL`;
    files.set(`/plugins-local/${id}/${path.split("/").slice(2).join("/")}`, content);
    if (file !== "manifest.json") continue;
    const { name, author, description } = JSON.parse(content.toString("utf8"));
    listings.push({ id, name, author, description });
  }
  files.set("/plugins-local/index.json", Buffer.from(JSON.stringify(listings)));
}
