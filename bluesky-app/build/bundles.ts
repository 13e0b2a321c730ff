import { relative, resolve, sep } from "node:path";
import { build, type Plugin } from "esbuild";
import { packageOf } from "./libraries.ts";
import { listNeeded, MODULES_PATH, type ModuleGraph } from "./modules.ts";

/** Modules and libraries that a page needs together, served as one file under the bundle's name. */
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
    const members = needed.map((target) => (graph.imports.has(target) ? target : packageOf(target)));
    const own = [...new Set(members)].filter((member) => !taken.has(member));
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
        const isLibrary = !path.startsWith(".");
        const member = isLibrary ? packageOf(path) : toModule(resolve(resolveDir, path));
        if (kind !== "dynamic-import" && modules.has(member)) return { path: resolve(folder, member) };
        return { path: isLibrary ? path : MODULES_PATH + member, external: true };
      });
      onLoad({ filter: /./ }, ({ path }) => ({ contents: codes.get(toModule(path)), loader: "js" }));
    },
  };
}

export interface JoinedModules {
  code: string;
  /** Modules some of whose exports the bundle gives under another name: from the module's name to the bundle's. */
  renamed: Map<string, Map<string, string>>;
}

/**
 * Joins modules that are already minified. Each comes with the names that others take from it; what nobody takes is left
 * out.
 */
export async function joinModules(
  folder: string,
  modules: Map<string, readonly string[]>,
  codes: Map<string, string>,
): Promise<JoinedModules> {
  const renamed: JoinedModules["renamed"] = new Map();
  const taken = new Set<string>();
  const contents = [...modules].flatMap(([module, names], position) => {
    const others = new Map(
      names.filter((name) => taken.has(name)).map((name) => [name, `${name}$${position}`]),
    );
    if (others.size > 0) renamed.set(module, others);
    for (const name of names) taken.add(name);
    const list = names.map((name) => (others.has(name) ? `${name} as ${others.get(name)}` : name));
    return [`import "./${module}";`, `export { ${list} } from "./${module}";`];
  });
  const { outputFiles } = await build({
    absWorkingDir: folder,
    bundle: true,
    write: false,
    format: "esm",
    target: "es2023",
    minify: true,
    plugins: [takeIn(folder, new Set(modules.keys()), codes)],
    stdin: { contents: contents.join("\n"), resolveDir: folder },
  });
  return { code: outputFiles[0]?.text ?? "", renamed };
}
