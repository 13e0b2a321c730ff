import { build } from "esbuild";
import type { ModuleGraph } from "./modules.ts";

/** "lit-html/directive.js" belongs to "lit-html". */
export function packageOf(specifier: string): string {
  return specifier
    .split("/")
    .slice(0, specifier.startsWith("@") ? 2 : 1)
    .join("/");
}

export interface Library {
  specifiers: string[];
  code: string;
}

/** Parts of one library share state, so they must not be bundled apart. */
async function joinLibrary(folder: string, specifiers: string[]): Promise<string> {
  const [first = ""] = specifiers;
  const contents =
    specifiers.length === 1
      ? undefined
      : specifiers.map((specifier) => `export * from ${JSON.stringify(specifier)};`).join("\n");
  const { outputFiles } = await build({
    absWorkingDir: folder,
    ...(contents ? { stdin: { contents, resolveDir: folder } } : { entryPoints: [first] }),
    bundle: true,
    write: false,
    format: "esm",
    platform: "browser",
    target: "es2023",
    minify: true,
    legalComments: "eof",
    define: { "process.env.NODE_ENV": '"production"' },
  });
  return outputFiles[0]?.text ?? "";
}

/** The libraries that the client's modules import, by the names of their packages. */
export async function readLibraries(folder: string, graph: ModuleGraph): Promise<Map<string, Library>> {
  const packages = new Map<string, Set<string>>();
  for (const { target, isLibrary } of [...graph.imports.values()].flat()) {
    if (!isLibrary) continue;
    const name = packageOf(target);
    packages.set(name, (packages.get(name) ?? new Set()).add(target));
  }
  const libraries = [...packages].map(async ([name, targets]) => {
    const specifiers = [...targets].sort();
    return [name, { specifiers, code: await joinLibrary(folder, specifiers) }] as const;
  });
  return new Map(await Promise.all(libraries));
}
