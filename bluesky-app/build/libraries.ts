import { build } from "esbuild";
import { nameWithHash, type SiteFiles } from "../../tools/build/site.ts";
import type { ModuleGraph } from "./modules.ts";

function packageOf(specifier: string): string {
  return specifier
    .split("/")
    .slice(0, specifier.startsWith("@") ? 2 : 1)
    .join("/");
}

/** One file each: parts of one library share state, so they must not be bundled apart. */
async function bundleLibrary(folder: string, specifiers: string[]): Promise<string> {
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

/** Gives the import map's entries for the libraries that the client's modules import. */
export async function writeLibraries(
  files: SiteFiles,
  folder: string,
  graph: ModuleGraph,
): Promise<Map<string, string>> {
  const packages = new Map<string, Set<string>>();
  for (const { target, isLibrary } of [...graph.imports.values()].flat()) {
    if (!isLibrary) continue;
    const name = packageOf(target);
    packages.set(name, (packages.get(name) ?? new Set()).add(target));
  }
  const addresses = new Map<string, string>();
  await Promise.all(
    [...packages].map(async ([name, specifiers]) => {
      const sorted = [...specifiers].sort();
      const code = await bundleLibrary(folder, sorted);
      const fileName = `${name.replace("@", "").replaceAll("/", "-").replace(/\.js$/, "")}.js`;
      const address = `/lib/${nameWithHash(fileName, "js", code)}`;
      files.set(address, Buffer.from(code));
      for (const specifier of sorted) addresses.set(specifier, address);
    }),
  );
  return addresses;
}
