import { readdir, stat } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { isImmutable, type SiteFiles } from "./site.ts";

/** Changes there touch nothing that a browser gets. */
const NOT_SERVED = /^(dist|flows|node_modules)\b|\.test\.tsx?$/;

/**
 * Another text after each change in the folder. Listening for changes would be quicker, but loses files that an editor or
 * a checkout replaces.
 */
async function readState(folder: string): Promise<string> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).split(sep).join("/"))
    .filter((path) => !NOT_SERVED.test(path));
  const states = paths.map(async (path) => {
    const { ctimeMs, ino } = await stat(join(folder, path)).catch(() => ({ ctimeMs: 0, ino: 0 }));
    return `${path} ${ctimeMs} ${ino}`;
  });
  return (await Promise.all(states)).join("\n");
}

async function rebuild(build: () => Promise<SiteFiles>, current: Promise<SiteFiles>): Promise<SiteFiles> {
  const previous = await current;
  try {
    const files = await build();
    // A page that is just loading still asks for the modules it was built with.
    for (const [path, content] of previous)
      if (isImmutable(path) && !files.has(path)) files.set(path, content);
    return files;
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    return previous;
  }
}

/** The site's files for a request. They are built again when a page is asked for after a change in the folder. */
export async function keepBuilt(
  build: () => Promise<SiteFiles>,
  folder: string,
): Promise<(address: string) => Promise<SiteFiles>> {
  let state = await readState(folder);
  let current = build();
  await current;
  return async (address) => {
    if (isImmutable(address)) return current;
    const newest = await readState(folder);
    if (newest !== state) {
      state = newest;
      current = rebuild(build, current);
    }
    return current;
  };
}
