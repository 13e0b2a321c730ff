import { readFile } from "node:fs/promises";
import type { Plugin } from "vite";

/** As this code is written. */
const NAMED_IMPORT = /^import \{([^}]*)\} from "([^".][^"]*)";$/gm;
const WHOLE_IMPORT = /import \* as (\w+) from ["']([^"']+)["']/g;
const PASSED_ON = /export \{([^}]*)\} from ["']([^"']+)["']/g;

/** What is imported under a name: all of a module, or one of its exports. */
interface Origin {
  path: string;
  name: string;
}

/** The names between the braces of an import, each with the one that it gets. */
export const listNames = (text: string): [name: string, given: string][] =>
  text
    .split(",")
    .map((part) => part.trim())
    .filter((part) => part && !part.startsWith("type "))
    .map((part) => {
      const [name = "", given = name] = part.split(" as ");
      return [name, given];
    });

/** Where each name comes from that a package's main module only passes on. */
async function readOrigins(file: string): Promise<Map<string, Origin>> {
  const source = await readFile(file, "utf8");
  const origins = new Map<string, Origin>();
  for (const [, name = "", path = ""] of source.matchAll(WHOLE_IMPORT))
    origins.set(name, { path, name: "*" });
  for (const [, names = "", path = ""] of source.matchAll(PASSED_ON)) {
    for (const [name, given] of listNames(names)) origins.set(given, { path, name });
  }
  return origins;
}

/**
 * Lets modules import from where a name is written, not from the package's main module. That one belongs to the first
 * screen as soon as anything of it does, and with it whatever any other screen takes from the package.
 */
export function directImports(packages: string[]): Plugin {
  const origins = new Map<string, Promise<Map<string, Origin>>>();
  return {
    name: "direct-imports",
    enforce: "pre",
    async transform(code, id) {
      if (!/\.tsx?$/.test(id)) return undefined;
      let rewritten = code;
      for (const [statement, names = "", packageName = ""] of code.matchAll(NAMED_IMPORT)) {
        const main = packages.includes(packageName) ? await this.resolve(packageName, id) : null;
        if (!main) continue;
        const known = origins.get(main.id) ?? readOrigins(main.id);
        origins.set(main.id, known);
        const imports = await Promise.all(
          listNames(names).map(async ([name, given]) => {
            const origin = (await known).get(name);
            const source = origin && (await this.resolve(origin.path, main.id));
            if (!source) return `import { ${name} as ${given} } from "${packageName}";`;
            const what = origin.name === "*" ? `* as ${given}` : `{ ${origin.name} as ${given} }`;
            return `import ${what} from ${JSON.stringify(source.id)};`;
          }),
        );
        rewritten = rewritten.replace(statement, imports.join(" "));
      }
      return rewritten === code ? undefined : { code: rewritten, map: null };
    },
  };
}
