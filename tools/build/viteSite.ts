import { join, parse } from "node:path";
import type { Rolldown } from "vite";
import { build, type InlineConfig, type Plugin, type UserConfig } from "vite";
import type { BuildOptions, BuiltSite } from "../clientDescription.ts";
import { type Policy, writePolicy } from "./policy.ts";
import { preloadPart } from "./preloadPart.ts";
import { readCommit, readVersion } from "./release.ts";
import { COMPILE_EARLY, readFolder, type SiteFiles } from "./site.ts";

/** A module with one plain object, which another network's values can replace. */
export interface SettingsModule<Settings extends object> {
  path: string;
  exportName: string;
  values: Settings;
}

export interface ViteRecipe<Settings extends object> {
  folder: string;
  /** The pages by the name of their script. The first one is what people open. */
  pages: Record<string, string>;
  /**
   * The folder that the others build on. What it has for several pages is a script of its own, "base": browsers compile
   * scripts side by side.
   */
  baseFolder?: string;
  /** The module of a part that the first page's script loads in any case: the page fetches it at once. */
  preloadedPart?: string;
  /** Modules that the page fetches by itself soon after its first screen. With what only they need they come as one file. */
  laterParts?: string[];
  /** Scripts that stand alone at the root of the site under a name of their own: from "serviceWorker.js" to its module. */
  scripts?: Record<string, string>;
  /** Whether the site works in any folder of a server, with addresses that begin at the page. */
  isRelocatable: boolean;
  settings: SettingsModule<Settings>;
  /** The content security policy of each page. */
  getPolicy(settings: Settings): Policy;
  vite?: Pick<UserConfig, "oxc" | "resolve">;
  plugins?: Plugin[];
}

/** Build values that the client's code reads from `import.meta.env`; `version.json` holds the same for open pages. */
interface Release {
  version: string;
  commitHash: string;
  /** Such as "2026-12-23". */
  buildDate: string;
}

function replaceSettings({ path, exportName }: SettingsModule<object>, values: object): Plugin {
  return {
    name: "settings",
    enforce: "pre",
    load: (id) => (id === path ? `export const ${exportName} = ${JSON.stringify(values)};` : undefined),
  };
}

/** Everything that a module imports, directly or not; with `isLazyToo` also what it can load later. */
function createReach(): (
  entry: string,
  isLazyToo: boolean,
  context: Rolldown.ChunkingContext,
) => Set<string> {
  const known = new Map<string, Set<string>>();
  return (entry, isLazyToo, context) => {
    const key = `${isLazyToo} ${entry}`;
    const modules = known.get(key) ?? new Set([entry]);
    if (known.has(key)) return modules;
    known.set(key, modules);
    for (const module of modules) {
      const info = context.getModuleInfo(module);
      const imported = [
        ...(info?.importedIds ?? []),
        ...(isLazyToo ? (info?.dynamicallyImportedIds ?? []) : []),
      ];
      for (const id of imported) modules.add(id);
    }
    return modules;
  };
}

type ModuleTest = (id: string, context: Rolldown.ChunkingContext) => boolean;

/** Modules that come as one file of that name. Of several groups that want one the highest gets it. */
const createGroup = (name: string, priority: number, isMember: ModuleTest, test?: RegExp) => ({
  debugName: name,
  priority,
  test,
  name: (id: string, context: Rolldown.ChunkingContext) => (isMember(id, context) ? name : null),
});

/** Characters of source. */
const SMALL_MODULE = 3000;
/** Of pages and other late parts. */
const MANY_PARTS = 5;

/**
 * What the first page runs is in its own script, except what other pages use as well: that is "core", since no page may
 * run another's script, and beside it "packages", which stay as they are from one release to the next. The part that the
 * page begins with comes as one script, and another one with what is also needed without it, "shared". All styles of the
 * two are one sheet, in which each module's follow those of what it imports: loaded one by one, those of a dialog could
 * come after those that change them.
 *
 * Of what comes later small modules that many parts need are one script, "common": each by itself would cost a page more
 * time on the way than all together.
 */
function splitCode(
  [first = "", ...others]: string[],
  preloadedPart: string | undefined,
  baseFolder: string | undefined,
  laterParts: string[],
): Rolldown.CodeSplittingOptions {
  const reach = createReach();
  const isInFirst: ModuleTest = (id, context) => reach(first, false, context).has(id);
  const isInPart: ModuleTest = (id, context) =>
    preloadedPart !== undefined && reach(preloadedPart, false, context).has(id);
  const isInBase: ModuleTest = (id, context) =>
    baseFolder !== undefined && id.startsWith(join(baseFolder, "/")) && isInCore(id, context);
  const isInOtherPage: ModuleTest = (id, context) =>
    others.some((page) => reach(page, true, context).has(id));
  const isInCore: ModuleTest = (id, context) =>
    isInFirst(id, context) && (isInPart(id, context) || isInOtherPage(id, context));
  /** The first script can load it without the part. */
  const isOnOtherRoad: ModuleTest = (id, context) =>
    [...reach(first, false, context)]
      .flatMap((module) => context.getModuleInfo(module)?.dynamicallyImportedIds ?? [])
      .some((path) => path !== preloadedPart && reach(path, false, context).has(id));

  const isAtStart: ModuleTest = (id, context) => isInFirst(id, context) || isInPart(id, context);
  const isInLaterPart: ModuleTest = (id, context) =>
    laterParts.some((path) => reach(path, false, context).has(id));
  const isSmall: ModuleTest = (id, context) =>
    !isInFirst(id, context) && (context.getModuleInfo(id)?.code?.length ?? 0) <= SMALL_MODULE;
  /** It brings nothing along but what is small, too, or there already. */
  const isLight: ModuleTest = (id, context) =>
    [...reach(id, false, context)].every(
      (module) => isInCore(module, context) || isInPart(module, context) || isSmall(module, context),
    );

  return {
    groups: [
      createGroup("index", 8, isAtStart, /\.css$/),
      createGroup("packages", 7, isInCore, /[\\/]node_modules[\\/]/),
      createGroup("base", 6, isInBase),
      createGroup("core", 5, isInCore),
      createGroup("shared", 4, (id, context) => isInPart(id, context) && isOnOtherRoad(id, context)),
      createGroup(parse(preloadedPart ?? "").name, 3, isInPart),
      createGroup("later", 2, isInLaterPart),
      // Style sheets come along with the modules that import them.
      { ...createGroup("common", 1, isLight, /(?<!\.css)$/), minShareCount: MANY_PARTS },
    ],
  };
}

/** A hash after the only dash, so that nobody takes two files for versions of one. */
const nameFile = (name: string, extension: string): string =>
  `assets/${name.replace(/\W+(\w?)/g, (_, next: string) => next.toUpperCase())}-[hash:10]${extension}`;

const OUTPUT = {
  hashCharacters: "hex",
  entryFileNames: ({ name }) => nameFile(name, ".js"),
  chunkFileNames: ({ name }) => nameFile(name, ".js"),
  assetFileNames: ({ names }) => nameFile((names[0] ?? "file").replace(/\.\w+$/, ""), "[extname]"),
} satisfies Rolldown.OutputOptions;

let lastBuild: Promise<unknown> = Promise.resolve();

/** Packages choose their code by a variable of the whole process, which test runners set too: one build at a time. */
function buildForProduction(config: InlineConfig): ReturnType<typeof build> {
  const run = async () => {
    const { NODE_ENV } = process.env;
    process.env.NODE_ENV = "production";
    try {
      return await build(config);
    } finally {
      if (NODE_ENV === undefined) delete process.env.NODE_ENV;
      else process.env.NODE_ENV = NODE_ENV;
    }
  };
  const next = lastBuild.then(run, run);
  lastBuild = next;
  return next;
}

async function bundle(config: InlineConfig, rolldownOptions: Rolldown.RolldownOptions): Promise<SiteFiles> {
  const built = await buildForProduction({
    ...config,
    build: {
      write: false,
      target: "es2023",
      modulePreload: { polyfill: false },
      reportCompressedSize: false,
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: {
        ...rolldownOptions,
        // Nobody here can act on what is odd in a package.
        onLog: (level, log, handle) => {
          if (!log.message.includes("node_modules")) handle(level, log);
        },
      },
    },
  });
  const files: SiteFiles = new Map();
  for (const result of [built].flat()) {
    if (!("output" in result)) continue;
    for (const file of result.output) {
      files.set(
        `/${file.fileName}`,
        Buffer.from(file.type === "chunk" ? COMPILE_EARLY + file.code : file.source),
      );
    }
  }
  return files;
}

/** Builds a site with Vite: code split by dynamic import, and nothing fetched that the page doesn't run at once. */
export async function buildViteSite<Settings extends object>(
  recipe: ViteRecipe<Settings>,
  { settings: given }: BuildOptions<Settings> = {},
): Promise<BuiltSite> {
  const { folder, pages, scripts = {}, vite, plugins = [] } = recipe;
  const preloadedPart = recipe.preloadedPart && join(folder, recipe.preloadedPart);
  const baseFolder = recipe.baseFolder && join(folder, recipe.baseFolder);
  const settings = { ...recipe.settings.values, ...given };
  const release: Release = {
    version: await readVersion(folder),
    commitHash: readCommit(folder),
    buildDate: new Date().toISOString().slice(0, 10),
  };
  const base = recipe.isRelocatable ? "./" : "/";
  const ownPlugins = [
    replaceSettings(recipe.settings, settings),
    ...(preloadedPart ? [preloadPart(preloadedPart, base)] : []),
    ...plugins,
  ];
  const config: InlineConfig = {
    ...vite,
    configFile: false,
    root: folder,
    base,
    logLevel: "warn",
    publicDir: false,
    define: {
      "import.meta.env.VERSION": JSON.stringify(release.version),
      "import.meta.env.COMMIT_HASH": JSON.stringify(release.commitHash),
      "import.meta.env.BUILD_DATE": JSON.stringify(release.buildDate),
    },
    plugins: ownPlugins,
    worker: { format: "es", plugins: () => ownPlugins, rolldownOptions: { output: OUTPUT } },
  };

  const entries = Object.fromEntries(Object.entries(pages).map(([name, path]) => [name, join(folder, path)]));
  const codeSplitting = splitCode(
    Object.values(entries),
    preloadedPart,
    baseFolder,
    (recipe.laterParts ?? []).map((path) => join(folder, path)),
  );
  const files: SiteFiles = new Map([
    ...(await readFolder(join(folder, "public"))),
    ...(await bundle(config, { input: entries, output: { ...OUTPUT, codeSplitting } })),
  ]);
  for (const [name, path] of Object.entries(scripts)) {
    // Modules are strict, and stay so without being modules.
    const output = { format: "iife", strict: true, entryFileNames: name, codeSplitting: false } as const;
    for (const [address, code] of await bundle(config, { input: join(folder, path), output })) {
      files.set(address, code);
    }
  }

  for (const path of Object.values(pages)) {
    const page = files.get(`/${path}`)?.toString() ?? "";
    const policy = writePolicy(recipe.getPolicy(settings), page);
    files.set(`/${path}`, Buffer.from(page.replace(/<meta charset[^>]*>/i, (charset) => charset + policy)));
  }
  files.set("/version.json", Buffer.from(JSON.stringify(release)));
  return { files, problems: [] };
}
