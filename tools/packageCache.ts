import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { join, resolve } from "node:path";

const root = resolve(import.meta.dirname, "..");
const caches = join(root, "node_modules/.vite");
const IMPORT = /(?:^|[\s;}])(?:from|import)\s*\(?\s*"([^."][^"]*)"/g;
const LONGEST_RUN_MS = 3_600_000;

/** Stands for the packages that the code in these folders imports, in their installed versions. */
function hashImports(folders: string[]): string {
  const packages = new Set<string>();
  for (const folder of folders.map((each) => join(root, each)).filter(existsSync)) {
    for (const path of readdirSync(folder, { recursive: true, encoding: "utf8" })) {
      if (!/\.tsx?$/.test(path) || /(^|\/)(node_modules|dist)\//.test(path)) continue;
      for (const [, name = ""] of readFileSync(join(folder, path), "utf8").matchAll(IMPORT))
        packages.add(name);
    }
  }
  const hash = createHash("sha1").update(readFileSync(join(root, "package-lock.json")));
  return hash
    .update([...packages].sort().join("\n"))
    .digest("hex")
    .slice(0, 10);
}

/**
 * Where Vite keeps the packages that it has prepared for a client's tests. A package that it meets only while tests run
 * makes it load their pages anew, also those of others who test at the same time; so whenever the code imports one more,
 * it begins in another folder.
 */
export function choosePackageCache(clientName: string): string {
  const name = `${clientName}-${hashImports([`${clientName}-app`, `practice/${clientName}`, "practice/shared"])}`;
  for (const other of existsSync(caches) ? readdirSync(caches) : []) {
    if (!other.startsWith(`${clientName}-`) || other === name) continue;
    const folder = join(caches, other);
    const changed = statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
    if (Date.now() - changed > LONGEST_RUN_MS) rmSync(folder, { recursive: true, force: true });
  }
  return join(caches, name);
}
