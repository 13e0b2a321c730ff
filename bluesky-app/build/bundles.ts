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
    if (own.length > 0) bundles.set(name, own);
  }
  return bundles;
}

/** What a bundle takes from another one: the name under which the page knows that one, and those of the exports. */
export interface Delivery {
  from: string;
  names: Set<string>;
}

/**
 * Takes the bundle's own modules in. What comes from another bundle is imported in one statement; all else is found
 * through the page's import map.
 */
function takeIn(
  folder: string,
  modules: Set<string>,
  codes: Map<string, string>,
  deliveries: Map<string, Delivery>,
): Plugin {
  const toModule = (path: string) => relative(folder, path).split(sep).join("/");
  return {
    name: "take-in",
    setup({ onResolve, onLoad }) {
      onResolve({ filter: /./, namespace: "delivery" }, ({ path }) => ({ path, external: true }));
      onResolve({ filter: /./ }, ({ path, kind, resolveDir }) => {
        const isLibrary = !path.startsWith(".");
        const member = isLibrary ? packageOf(path) : toModule(resolve(resolveDir, path));
        const delivery = deliveries.get(member);
        if (kind !== "dynamic-import") {
          if (modules.has(member)) return { path: resolve(folder, member) };
          if (delivery) return { path: delivery.from, namespace: "delivery", pluginData: delivery };
        }
        return { path: isLibrary ? path : MODULES_PATH + member, external: true };
      });
      onLoad({ filter: /./, namespace: "delivery" }, ({ path, pluginData }) => ({
        contents: `export { ${[...pluginData.names].sort()} } from "${path}";`,
      }));
      onLoad({ filter: /./ }, ({ path }) => ({ contents: codes.get(toModule(path)), loader: "js" }));
    },
  };
}

export interface JoinedModules {
  code: string;
  /** Modules some of whose exports the bundle gives under another name: from the module's name to the bundle's. */
  renamed: Map<string, Map<string, string>>;
}

/** Exports of a bundle's modules that have the name of an earlier one's. */
export function renameDoubles(modules: Map<string, readonly string[]>): JoinedModules["renamed"] {
  const renamed: JoinedModules["renamed"] = new Map();
  const taken = new Set<string>();
  for (const [position, [module, names]] of [...modules].entries()) {
    const others = names.filter((name) => taken.has(name));
    if (others.length > 0) renamed.set(module, new Map(others.map((name) => [name, `${name}$${position}`])));
    for (const name of names) taken.add(name);
  }
  return renamed;
}

/**
 * Joins modules that are already minified. Each comes with the names that others take from it; what nobody takes is left
 * out.
 */
export async function joinModules(
  folder: string,
  modules: Map<string, readonly string[]>,
  codes: Map<string, string>,
  deliveries: Map<string, Delivery> = new Map(),
): Promise<JoinedModules> {
  const renamed = renameDoubles(modules);
  const contents = [...modules].flatMap(([module, names]) => {
    const others = renamed.get(module);
    const list = names.map((name) => (others?.has(name) ? `${name} as ${others.get(name)}` : name));
    return [`import "./${module}";`, `export { ${list} } from "./${module}";`];
  });
  const { outputFiles } = await build({
    absWorkingDir: folder,
    bundle: true,
    write: false,
    format: "esm",
    target: "es2023",
    minify: true,
    plugins: [takeIn(folder, new Set(modules.keys()), codes, deliveries)],
    stdin: { contents: contents.join("\n"), resolveDir: folder },
  });
  return { code: outputFiles[0]?.text ?? "", renamed };
}
