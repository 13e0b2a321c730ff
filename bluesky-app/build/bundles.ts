import { relative, resolve, sep } from "node:path";
import { type BuildOptions, build, type Plugin } from "esbuild";
import { listNeeded, MODULES_PATH, type ModuleGraph } from "./modules.ts";

/** Modules that a page needs together, served as one file under the bundle's name. */
export type Bundles = Map<string, string[]>;

/**
 * Each bundle holds what its entries need beyond the bundles before it, so it imports only from those. Modules in
 * `apart` keep a file of their own; they must not import any that is bundled.
 */
export function planBundles(
  graph: ModuleGraph,
  entries: Record<string, string[]>,
  apart: readonly string[],
): Bundles {
  const taken = new Set(apart);
  const bundles: Bundles = new Map();
  for (const [name, modules] of Object.entries(entries)) {
    const needed = modules.flatMap((module) => (graph.imports.has(module) ? listNeeded(graph, module) : []));
    const own = [...new Set(needed)].filter((module) => graph.imports.has(module) && !taken.has(module));
    for (const module of own) taken.add(module);
    if (own.length > 1) bundles.set(name, own);
  }
  return bundles;
}

/** Takes the bundle's own modules in; all others are found through the page's import map. */
function takeIn(folder: string, modules: Set<string>, codes: Map<string, string>): Plugin {
  const toModule = (path: string) => relative(folder, path).split(sep).join("/");
  return {
    name: "take-in",
    setup({ onResolve, onLoad }) {
      onResolve({ filter: /./ }, ({ path, kind, resolveDir }) => {
        if (!path.startsWith(".")) return { path, external: true };
        const target = resolve(resolveDir, path);
        const module = toModule(target);
        if (kind !== "dynamic-import" && modules.has(module)) return { path: target };
        return { path: MODULES_PATH + module, external: true };
      });
      onLoad({ filter: /./ }, ({ path }) => ({ contents: codes.get(toModule(path)), loader: "js" }));
    },
  };
}

/** Names that more than one module declares for others. */
function findSharedNames(sources: string[]): Set<string> {
  const declaration = /(?<=^export (?:async |abstract )?(?:function\*?|class|const|let) )\w+/gm;
  const names = sources.flatMap((source) => [...new Set(source.match(declaration))]);
  return new Set(names.filter((name, position) => names.indexOf(name) !== position));
}

export interface JoinedModules {
  code: string;
  /** Modules some of whose exports the bundle gives under another name: from the module's name to the bundle's. */
  renamed: Map<string, Map<string, string>>;
}

/**
 * Joins modules that are already minified, into one that exports whatever they export. Names are kept, since elements are
 * called after their classes.
 */
export async function joinModules(
  folder: string,
  modules: string[],
  { sources, codes }: { sources: Map<string, string>; codes: Map<string, string> },
): Promise<JoinedModules> {
  const options = {
    absWorkingDir: folder,
    bundle: true,
    write: false,
    format: "esm",
    target: "es2023",
    minifyWhitespace: true,
    minifySyntax: true,
    keepNames: true,
    plugins: [takeIn(folder, new Set(modules), codes)],
  } satisfies BuildOptions;

  const renamed: JoinedModules["renamed"] = new Map();
  const sharedNames = findSharedNames(modules.map((module) => sources.get(module) ?? ""));
  if (sharedNames.size > 0) {
    const entryPoints = modules.map((module) => `./${module}`);
    const { metafile } = await build({
      ...options,
      entryPoints,
      outdir: "unused",
      splitting: true,
      metafile: true,
    });
    for (const { entryPoint = "", exports } of Object.values(metafile.outputs)) {
      const shared = exports.filter((name) => sharedNames.has(name));
      const position = modules.indexOf(entryPoint);
      if (position !== -1 && shared.length > 0) {
        renamed.set(entryPoint, new Map(shared.map((name) => [name, `${name}$${position}`])));
      }
    }
  }

  const contents = modules.flatMap((module) => [
    `export * from "./${module}";`,
    ...[...(renamed.get(module) ?? [])].map(
      ([name, other]) => `export { ${name} as ${other} } from "./${module}";`,
    ),
  ]);
  const stdin = { contents: contents.join("\n"), resolveDir: folder };
  const { outputFiles } = await build({ ...options, stdin });
  return { code: outputFiles[0]?.text ?? "", renamed };
}
