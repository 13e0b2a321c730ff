import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { transform } from "esbuild";
import { nameWithHash, type SiteFiles } from "../../tools/build/site.ts";
import { type Bundles, joinModules } from "./bundles.ts";
import { MODULES_PATH, type ModuleGraph } from "./modules.ts";

/** The minified code of each module. */
async function transformModules(
  folder: string,
  graph: ModuleGraph,
  replacements: Map<string, string>,
): Promise<{ sources: Map<string, string>; codes: Map<string, string> }> {
  const sources = new Map<string, string>();
  const codes = new Map<string, string>();
  await Promise.all(
    [...graph.imports.keys()].map(async (path) => {
      const source = replacements.get(path) ?? (await readFile(join(folder, path), "utf8"));
      const { code } = await transform(source, {
        loader: "ts",
        sourcefile: path,
        target: "es2023",
        minify: true,
        // Exported classes keep their names by themselves; the helper that keeps the others costs bytes.
        keepNames: /^(abstract )?class /m.test(source),
        tsconfigRaw: { compilerOptions: { verbatimModuleSyntax: true, useDefineForClassFields: true } },
      });
      sources.set(path, source);
      codes.set(path, code);
    }),
  );
  return { sources, codes };
}

/**
 * Writes the bundles and every other module by itself, under the content's hash. Modules go on importing one another
 * by their stable paths; the returned import map leads from those to the written files.
 */
export async function writeModules(
  files: SiteFiles,
  folder: string,
  graph: ModuleGraph,
  replacements: Map<string, string>,
  bundles: Bundles,
): Promise<Map<string, string>> {
  const written = await transformModules(folder, graph, replacements);
  const addresses = new Map<string, string>();
  const write = (name: string, code: string, modules: string[]) => {
    const address = MODULES_PATH + nameWithHash(name, "js", code);
    files.set(address, Buffer.from(code));
    for (const module of modules) addresses.set(module, address);
    return address;
  };
  await Promise.all(
    [...bundles].map(async ([name, modules]) => {
      const { code, renamed } = await joinModules(folder, modules, written);
      const address = write(`${name}.ts`, code, modules);
      for (const [module, names] of renamed) {
        const own = [...names].map(([name, other]) => `${other} as ${name}`);
        write(module, `export*from"${address}";export{${own}}from"${address}";`, [module]);
      }
    }),
  );
  for (const [path, code] of written.codes) if (!addresses.has(path)) write(path, code, [path]);
  return addresses;
}
