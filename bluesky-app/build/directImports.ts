import { readFile } from "node:fs/promises";
import { dirname, join, posix, relative } from "node:path";
import { listNames } from "../../tools/build/directImports.ts";
import { packageOf } from "./libraries.ts";

/** A list of names taken from another of the client's modules, as this code is written. */
const NAMED_IMPORT = /^import \{([^}]*)\} from "(\.[^"]+)";$/gm;
const NAMED_EXPORT = /^export \{([^}]*)\} from "(\.[^"]+)";$/gm;
const WHOLE_EXPORT = /^export \* from "(\.[^"]+)";$/gm;
const WHOLE_IMPORT = /^import \* as \w+ from "(\.[^"]+)";$|\bimport\("(\.[^"]+)"\)/gm;
const LIBRARY_IMPORT = /^import \{([^}]*)\} from "([^".][^"]*)";$/gm;
const PAGE_IMPORT = /import \{([^}]*)\} from "\/js\/([^"]+)"/g;
const OWN_EXPORT = /^export (?:async |abstract |declare )?(?:function\*?|class|const|let) (\w+)/gm;

interface Exports {
  own: Set<string>;
  /** Names that the module passes on, and where each comes from under which name. */
  passedOn: Map<string, { module: string; name: string }>;
  /** Modules that it passes on whole. */
  whole: string[];
}

function readExports(module: string, source: string): Exports {
  const resolve = (path: string) => posix.join(dirname(module), path);
  const passedOn: Exports["passedOn"] = new Map();
  for (const [, names = "", path = ""] of source.matchAll(NAMED_EXPORT)) {
    for (const [name, given] of listNames(names)) {
      passedOn.set(given, { module: resolve(path), name });
    }
  }
  return {
    own: new Set([...source.matchAll(OWN_EXPORT)].map(([, name = ""]) => name)),
    passedOn,
    whole: [...source.matchAll(WHOLE_EXPORT)].map(([, path = ""]) => resolve(path)),
  };
}

/** What a module takes from another one or a library; no name stands for all that it gives. */
export interface Use {
  importer: string;
  module: string;
  name?: string;
}

/**
 * Lets each module import from where a name is written, not from the one that gathers it with others: whoever needs one
 * function would otherwise load all its neighbours.
 */
export class DirectImports {
  /** What the modules rewritten so far take from one another. */
  readonly uses: Use[] = [];
  readonly #folder: string;
  readonly #exports = new Map<string, Promise<Exports>>();

  constructor(folder: string) {
    this.#folder = folder;
  }

  #getExports(module: string): Promise<Exports> {
    const known = this.#exports.get(module);
    if (known) return known;
    const read = readFile(join(this.#folder, module), "utf8").then((source) => readExports(module, source));
    this.#exports.set(module, read);
    return read;
  }

  async #find(module: string, name: string): Promise<{ module: string; name: string } | undefined> {
    const { own, passedOn, whole } = await this.#getExports(module);
    if (own.has(name)) return { module, name };
    const target = passedOn.get(name);
    if (target) return (await this.#find(target.module, target.name)) ?? target;
    for (const other of whole) {
      const found = await this.#find(other, name);
      if (found) return found;
    }
    return undefined;
  }

  /** Every name that is written in a module for others. */
  async listExports(module: string): Promise<string[]> {
    return [...(await this.#getExports(module)).own];
  }

  /** The scripts of pages import modules by their stable paths. */
  notePages(pages: Iterable<string>): void {
    for (const page of pages) {
      for (const [, names = "", module = ""] of page.matchAll(PAGE_IMPORT)) {
        for (const [name] of listNames(names)) this.uses.push({ importer: "", module, name });
      }
    }
  }

  async rewrite(importer: string, source: string): Promise<string> {
    const lines = await Promise.all(
      [...source.matchAll(NAMED_IMPORT)].map(async ([line, names = "", path = ""]) => {
        const from = posix.join(dirname(importer), path);
        const found = await Promise.all(
          listNames(names).map(async ([name, given]) => {
            const target = (await this.#find(from, name)) ?? { module: from, name };
            this.uses.push({ importer, ...target });
            const step = relative(dirname(importer), target.module);
            const address = step.startsWith(".") ? step : `./${step}`;
            return `import { ${target.name} as ${given} } from ${JSON.stringify(address)};`;
          }),
        );
        return [line, found.join(" ")] as const;
      }),
    );
    for (const [, names = "", path = ""] of source.matchAll(LIBRARY_IMPORT)) {
      for (const [name] of listNames(names)) this.uses.push({ importer, module: packageOf(path), name });
    }
    for (const [, path, lazyPath] of source.matchAll(WHOLE_IMPORT)) {
      this.uses.push({ importer, module: posix.join(dirname(importer), path ?? lazyPath ?? "") });
    }
    // Nobody comes this way any more for what it passes on.
    const own = source.replace(NAMED_EXPORT, "").replace(WHOLE_EXPORT, "");
    return lines.reduce((text, [line, direct]) => text.replace(line, () => direct), own);
  }
}
