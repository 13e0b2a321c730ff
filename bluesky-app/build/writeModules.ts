import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { transform } from "esbuild";
import { COMPILE_EARLY, nameWithHash, type SiteFiles } from "../../tools/build/site.ts";
import {
  type BundleExports,
  type Bundles,
  type Delivery,
  joinModules,
  listDoubles,
  nameExports,
} from "./bundles.ts";
import { DirectImports } from "./directImports.ts";
import type { Library } from "./libraries.ts";
import { MODULES_PATH, type ModuleGraph } from "./modules.ts";

/** An element is called after its class, whose name doesn't outlive this. */
const REGISTRATION = /^(\w+)\.register\(\);$/gm;

/** The minified code of each module. */
async function transformModules(
  folder: string,
  graph: ModuleGraph,
  replacements: Map<string, string>,
  directImports: DirectImports,
): Promise<Map<string, string>> {
  const codes = new Map<string, string>();
  await Promise.all(
    [...graph.imports.keys()].map(async (path) => {
      const written = replacements.get(path) ?? (await readFile(join(folder, path), "utf8"));
      const source = (await directImports.rewrite(path, written)).replace(REGISTRATION, '$1.register("$1");');
      const { code } = await transform(source, {
        loader: "ts",
        sourcefile: path,
        target: "es2023",
        minify: true,
        tsconfigRaw: { compilerOptions: { verbatimModuleSyntax: true, useDefineForClassFields: true } },
      });
      codes.set(path, code);
    }),
  );
  return codes;
}

/** What the modules of a bundle have to give to those outside of it. */
async function listTakenNames(
  modules: string[],
  directImports: DirectImports,
): Promise<Map<string, string[]>> {
  const inside = new Set(modules);
  const taken = new Map(modules.map((module) => [module, new Set<string>()] as const));
  for (const { importer, module, name } of directImports.uses) {
    const names = taken.get(module);
    if (!names) continue;
    if (name === undefined) for (const each of await directImports.listExports(module)) names.add(each);
    else if (!inside.has(importer)) names.add(name);
  }
  return new Map([...taken].map(([module, names]) => [module, [...names].sort()]));
}

/** Whoever is in no bundle asks for a module's exports by their names, and so does who loads a module later. */
function findKnownNames(bundles: Bundles, graph: ModuleGraph, { uses }: DirectImports) {
  const bundled = new Set([...bundles.values()].flat());
  const known = new Set<string>();
  for (const { importer, module, name = "" } of uses) {
    if (!name || !bundled.has(importer)) known.add(`${module} ${name}`);
  }
  return (module: string, name: string) =>
    !graph.imports.has(module) || known.has(`${module} `) || known.has(`${module} ${name}`);
}

/**
 * What each bundle takes from the others. It asks for another bundle by the name of a single module in there, which keeps
 * the page's import map short.
 */
function planDeliveries(
  bundles: Map<string, BundleExports>,
  graph: ModuleGraph,
  { uses }: DirectImports,
): Map<string, Map<string, Delivery>> {
  const plan = new Map([...bundles.keys()].map((bundle) => [bundle, new Map<string, Delivery>()] as const));
  const bundleOf = new Map<string, string>();
  for (const [bundle, exports] of bundles) {
    const modules = [...exports.keys()].filter((module) => graph.imports.has(module));
    const from = modules.find((module) => listDoubles(exports.get(module)).length === 0);
    for (const module of modules) {
      bundleOf.set(module, bundle);
      if (!from) continue;
      for (const [other, deliveries] of plan) {
        if (other !== bundle) deliveries.set(module, { from: MODULES_PATH + from, names: new Map() });
      }
    }
  }
  for (const { importer, module, name } of uses) {
    const given =
      name &&
      bundles
        .get(bundleOf.get(module) ?? "")
        ?.get(module)
        ?.get(name);
    if (given)
      plan
        .get(bundleOf.get(importer) ?? "")
        ?.get(module)
        ?.names.set(name, given);
  }
  return plan;
}

export interface WrittenModules {
  graph: ModuleGraph;
  replacements: Map<string, string>;
  libraries: Map<string, Library>;
  bundles: Bundles;
  /** Bundles most of whose functions run before the first screen stands. */
  firstBundles: readonly string[];
  /** Their scripts import modules too. */
  pages: Iterable<string>;
}

/**
 * Writes the bundles and every other module or library by itself, under the content's hash. Modules go on importing
 * one another by their stable paths; the returned import map leads from those to the written files.
 */
export async function writeModules(
  files: SiteFiles,
  folder: string,
  { graph, replacements, libraries, bundles, firstBundles, pages }: WrittenModules,
): Promise<Map<string, string>> {
  const directImports = new DirectImports(folder);
  const codes = await transformModules(folder, graph, replacements, directImports);
  directImports.notePages(pages);
  for (const [name, { code }] of libraries) codes.set(name, code);
  const addresses = new Map<string, string>();
  const write = (name: string, code: string, modules: string[]) => {
    const address = MODULES_PATH + nameWithHash(name, "js", code);
    files.set(address, Buffer.from(code));
    for (const module of modules) addresses.set(module, address);
    return address;
  };
  const isKnown = findKnownNames(bundles, graph, directImports);
  const exports = new Map<string, BundleExports>();
  for (const [name, modules] of bundles) {
    exports.set(name, nameExports(await listTakenNames(modules, directImports), isKnown));
  }
  const deliveries = planDeliveries(exports, graph, directImports);
  await Promise.all(
    [...exports].map(async ([name, modules]) => {
      const code = await joinModules(folder, modules, codes, deliveries.get(name));
      const wish = firstBundles.includes(name) ? COMPILE_EARLY : "";
      const address = write(`${name}.ts`, wish + code, [...modules.keys()]);
      for (const [module, names] of modules) {
        const doubles = listDoubles(names).map(([name, given]) => `${given} as ${name}`);
        if (doubles.length === 0) continue;
        write(module, `export*from"${address}";export{${doubles}}from"${address}";`, [module]);
      }
    }),
  );
  for (const [path, code] of codes) if (!addresses.has(path)) write(path, code, [path]);
  for (const [name, { specifiers }] of libraries) {
    for (const specifier of specifiers) addresses.set(specifier, addresses.get(name) ?? "");
  }
  return addresses;
}
