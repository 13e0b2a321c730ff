import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname, relative, resolve, sep } from "node:path";
import { build, type Metafile, type Plugin } from "esbuild";
import { DirectImports } from "./directImports.ts";

/** Where the client's own modules lie on its site. */
export const MODULES_PATH = "/js/";

export interface ModuleImport {
  /** A path below the client's folder, or a library's specifier. */
  target: string;
  isLibrary: boolean;
  isLazy: boolean;
}

/** Every module of the client that its entries reach, and what each imports. */
export interface ModuleGraph {
  imports: Map<string, ModuleImport[]>;
  /** Imports of files that do not exist: "importer: specifier". */
  missing: string[];
}

/** Libraries and missing files stay outside the graph. */
function keepOutside(folder: string, missing: Set<string>): Plugin {
  const directImports = new DirectImports(folder);
  return {
    name: "keep-outside",
    setup({ onResolve, onLoad }) {
      onLoad({ filter: /\.ts$/ }, async ({ path }) => {
        const module = relative(folder, path).split(sep).join("/");
        return { contents: await directImports.rewrite(module, await readFile(path, "utf8")), loader: "ts" };
      });
      onResolve({ filter: /./ }, ({ path, importer, kind }) => {
        if (kind === "entry-point") return undefined;
        if (!path.startsWith(".")) return { path, external: true };
        if (existsSync(resolve(dirname(importer), path))) return undefined;
        missing.add(`${importer}: ${path}`);
        return { path, external: true };
      });
    },
  };
}

function readImports(input: Metafile["inputs"][string]): ModuleImport[] {
  return input.imports
    .filter(({ external, path }) => !external || !path.startsWith("."))
    .map(({ path, external, kind }) => ({
      target: path,
      isLibrary: external === true,
      isLazy: kind === "dynamic-import",
    }));
}

export async function readModuleGraph(folder: string, entries: string[]): Promise<ModuleGraph> {
  const missing = new Set<string>();
  const { metafile } = await build({
    absWorkingDir: folder,
    entryPoints: entries,
    bundle: true,
    write: false,
    outdir: "unused",
    format: "esm",
    metafile: true,
    logLevel: "silent",
    plugins: [keepOutside(folder, missing)],
  });
  const imports = new Map(
    Object.entries(metafile.inputs).map(([path, input]) => [path, readImports(input)] as const),
  );
  return { imports, missing: [...missing].map((line) => line.replace(`${folder}/`, "")) };
}

/** The modules and libraries that `entry` needs before it can run, nearest first. */
export function listNeeded(graph: ModuleGraph, entry: string, { withLazy = false } = {}): string[] {
  const needed = new Set([entry]);
  for (const module of needed) {
    for (const { target, isLazy, isLibrary } of graph.imports.get(module) ?? []) {
      if (!isLazy || (withLazy && !isLibrary)) needed.add(target);
    }
  }
  return [...needed];
}

/** The client's own modules that others load when they first need them. */
export function listLazy(graph: ModuleGraph): string[] {
  const lazy = [...graph.imports.values()]
    .flat()
    .filter(({ target, isLazy }) => isLazy && graph.imports.has(target));
  return [...new Set(lazy.map(({ target }) => target))];
}

/** The specifier under which the import map knows a module or library. */
export function toSpecifier(target: string, graph: ModuleGraph): string {
  return graph.imports.has(target) ? MODULES_PATH + target : target;
}
