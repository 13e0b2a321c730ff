import { readdir, readFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { RawAnswer, type Routes, ServiceError } from "./router.ts";

/** The plugins that the practice network's people have published, one repository each. */
const folder = resolve(import.meta.dirname, "../../../bluesky-app/plugin-examples");
const OWNER = "practice";
const FILE_ADDRESS = /^\/plugins\/files\/practice\/([a-z-]+)\/refs\/(?:heads|tags)\/([^/]+)\/([\w.-]+)$/;

const readManifest = async (id: string): Promise<Record<string, string>> =>
  JSON.parse(await readFile(join(folder, id, "manifest.json"), "utf8"));

async function listPlugins(): Promise<object[]> {
  const ids = await readdir(folder);
  return Promise.all(
    ids.map(async (id) => {
      const { name, author, description } = await readManifest(id);
      return { id, name, author, description, repo: `${OWNER}/${id}` };
    }),
  );
}

/** A release holds the same files as the main branch, under the version that the manifest names. */
async function readPluginFile(path: string): Promise<RawAnswer> {
  const [, id = "", ref, file = ""] = FILE_ADDRESS.exec(path) ?? [];
  const content = await readFile(join(folder, id, file)).catch(() => null);
  if (!content || !id || (ref !== "main" && ref !== (await readManifest(id)).version))
    throw new ServiceError("NotFound", "404: Not Found", 404);
  return new RawAnswer(content, { "content-type": "text/plain; charset=utf-8" });
}

/** The community registry, and the host of its plugins' repositories. */
export function createPluginRoutes(): Routes {
  return {
    "/plugins/registry.json": listPlugins,
    "/plugins/files/": ({ path }) => readPluginFile(path),
  };
}
