import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";

const root = resolve(import.meta.dirname, "..");
const IMPORT = /(?:^|[\s;}])(?:from|import)\s*\(?\s*"([^."][^"]*)"/g;

/**
 * Stands for the packages that the code below these folders imports, in their installed versions. What is prepared of
 * them under this name stays right until one more is imported.
 */
export function hashPackageImports(folders: string[]): string {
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
