import { relative, resolve, sep } from "node:path";
import { build, type Plugin } from "esbuild";
import { hashContent } from "../../tools/build/site.ts";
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

/** Under which name a bundle gives what others take from its modules: by module, from the name in there. */
export type BundleExports = Map<string, Map<string, string>>;

/**
 * Names that are known outside of the bundles stay, unless an earlier module has the same. All others are short, and hang on
 * nothing else, so that a bundle stays as it is when one that it imports from gives more.
 */
export function nameExports(
  modules: Map<string, readonly string[]>,
  isKnown: (module: string, name: string) => boolean = () => true,
): BundleExports {
  const given = new Set<string>();
  const give = (name: string) => {
    given.add(name);
    return name;
  };
  const nameKnown = (name: string, position: number) => give(given.has(name) ? `${name}$${position}` : name);
  const nameShortly = (module: string, name: string) => {
    const hash = hashContent(`${module} ${name}`);
    let length = 3;
    while (given.has(`$${hash.slice(0, length)}`)) length++;
    return give(`$${hash.slice(0, length)}`);
  };
  return new Map(
    [...modules].map(([module, names], position) => [
      module,
      new Map(
        names.map((name) => [
          name,
          isKnown(module, name) ? nameKnown(name, position) : nameShortly(module, name),
        ]),
      ),
    ]),
  );
}

/** Known names that a module shares with an earlier one, so that who asks for it needs a file in between. */
export function listDoubles(names: ReadonlyMap<string, string> = new Map()): [string, string][] {
  return [...names].filter(([name, given]) => given.startsWith(`${name}$`));
}

/** What a bundle takes from a module in another one, which the page knows by the name `from`. */
export interface Delivery {
  from: string;
  /** From the module's own names to those that its bundle gives. */
  names: Map<string, string>;
}

const listExports = (names: Iterable<[string, string]>): string =>
  [...names]
    .map(([name, given]) => `${name} as ${given}`)
    .sort()
    .join(", ");

/**
 * Takes the bundle's own modules in. What comes from another bundle is imported in one statement; all else is found
 * through the page's import map.
 */
function takeIn(
  folder: string,
  modules: BundleExports,
  codes: Map<string, string>,
  deliveries: Map<string, Delivery>,
): Plugin {
  const toModule = (path: string) => relative(folder, path).split(sep).join("/");
  return {
    name: "take-in",
    setup({ onResolve, onLoad }) {
      onResolve({ filter: /./, namespace: "delivered" }, ({ path }) => ({ path, namespace: "bundle" }));
      onResolve({ filter: /./, namespace: "bundle" }, ({ path }) => ({ path, external: true }));
      onResolve({ filter: /./ }, ({ path, kind, resolveDir }) => {
        const isLibrary = !path.startsWith(".");
        const member = isLibrary ? packageOf(path) : toModule(resolve(resolveDir, path));
        if (kind !== "dynamic-import") {
          if (modules.has(member)) return { path: resolve(folder, member) };
          if (deliveries.has(member)) return { path: member, namespace: "delivered" };
        }
        return { path: isLibrary ? path : MODULES_PATH + member, external: true };
      });
      onLoad({ filter: /./, namespace: "delivered" }, ({ path }) => {
        const { from, names } = deliveries.get(path) ?? { from: "", names: [] };
        const given = [...names].map(([name, given]): [string, string] => [given, name]);
        return { contents: `export { ${listExports(given)} } from "${from}";` };
      });
      onLoad({ filter: /./, namespace: "bundle" }, ({ path }) => {
        const taken = [...deliveries.values()].filter(({ from }) => from === path);
        const names = taken.flatMap(({ names }) => [...names.values()]);
        return { contents: `export { ${names.sort()} } from "${path}";` };
      });
      onLoad({ filter: /./ }, ({ path }) => ({ contents: codes.get(toModule(path)), loader: "js" }));
    },
  };
}

/** Joins modules that are already minified. What nobody takes from them is left out. */
export async function joinModules(
  folder: string,
  modules: BundleExports,
  codes: Map<string, string>,
  deliveries: Map<string, Delivery> = new Map(),
): Promise<string> {
  const contents = [...modules].flatMap(([module, names]) => [
    `import "./${module}";`,
    `export { ${listExports(names)} } from "./${module}";`,
  ]);
  const { outputFiles } = await build({
    absWorkingDir: folder,
    bundle: true,
    write: false,
    format: "esm",
    target: "es2023",
    minify: true,
    plugins: [takeIn(folder, modules, codes, deliveries)],
    stdin: { contents: contents.join("\n"), resolveDir: folder },
  });
  return outputFiles[0]?.text ?? "";
}
