import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";

/**
 * A browser that knows this line compiles all functions of a script in the background, not each one when it is first
 * called. It only counts as the first line.
 */
export const COMPILE_EARLY = "//# allFunctionsCalledOnLoad\n";

/** A built client: what lies at each address path of its site, such as "/index.html". */
export type SiteFiles = Map<string, Buffer>;

export function hashContent(content: string | Uint8Array): string {
  return createHash("sha256").update(content).digest("hex").slice(0, 10);
}

/** "views/home.view.ts" becomes "views/home.view-0123456789.js". */
export function nameWithHash(path: string, extension: string, content: string | Uint8Array): string {
  return `${path.replace(/\.[a-z]+$/, "")}-${hashContent(content)}.${extension}`;
}

/** Files with their content's hash in the name never change. */
export function isImmutable(path: string): boolean {
  return /-[0-9a-f]{10}\.\w+$/.test(path);
}

export async function readFolder(folder: string): Promise<SiteFiles> {
  const files: SiteFiles = new Map();
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    if (!entry.isFile()) continue;
    const path = join(entry.parentPath, entry.name);
    files.set(`/${relative(folder, path).split(sep).join("/")}`, await readFile(path));
  }
  return files;
}

export async function writeFolder(files: SiteFiles, folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true });
  for (const [path, content] of files) {
    const target = join(folder, path);
    await mkdir(dirname(target), { recursive: true });
    await writeFile(target, content);
  }
}
