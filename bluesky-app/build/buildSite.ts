import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { join, posix, resolve } from "node:path";
import { type BuildOptions as BundleOptions, build, transform } from "esbuild";
import { escapeAttribute } from "../../tools/build/policy.ts";
import { readCommit, readVersion } from "../../tools/build/release.ts";
import { nameWithHash, readFolder, type SiteFiles } from "../../tools/build/site.ts";
import type { BuildOptions, BuiltSite } from "../../tools/clientDescription.ts";
import { FEED_PAGE_SIZE, FOLLOWING_FEED_URI } from "../core/config.ts";
import type { BuildEnvironment } from "../core/env.ts";
import { OAUTH_OPTIONAL_SCOPES, OAUTH_SCOPES } from "../network/oauth/oauthScopes.ts";
import { settings as publicSettings, type ServiceSettings } from "../settings.ts";
import type { EarlyFacts } from "../startup/earlyRequests.ts";
import { type Bundles, planBundles } from "./bundles.ts";
import { readLibraries } from "./libraries.ts";
import {
  listLazy,
  listNeeded,
  MODULES_PATH,
  type ModuleGraph,
  readModuleGraph,
  toSpecifier,
} from "./modules.ts";
import { toScriptJson, writePage } from "./page.ts";
import { writeModules } from "./writeModules.ts";

const folder = resolve(import.meta.dirname, "..");

/** What the home page is drawn with. */
const FIRST_STYLES = [
  // First of all, for its layer.
  "plugin-bar",
  "base",
  "buttons",
  "layout",
  "feed",
  "post",
  // They also tell of what could not be fetched.
  "toasts",
];
const LATER_STYLES = [
  "side-column",
  "notifications",
  "chat",
  "profile",
  "bottom-sheet",
  "post-composer",
  "composer-input",
  "menus-modals",
  "lightbox",
  "settings",
  "drafts",
  "views-misc",
  "form-dialog",
  "plugins",
];

/** Stands in the page itself: it says that something is wrong when no module arrives. */
const ARM_WATCHDOG = 'import { armWatchdog } from "./startup/watchdog.ts"; armWatchdog();';

/** Comes before anything that reads what is stored. */
const REPLACE_STORAGE =
  'import { replaceRefusedStorage } from "./startup/storageFallback.ts"; replaceRefusedStorage();';

/**
 * Before the client's code is there: takes up the tab, counts the start, and asks for what the first screen shows.
 * Meanwhile the browser reads how to write dates, which would hold up the first post.
 */
const writeHeadStart = (facts: EarlyFacts) =>
  `import { countStart } from "./core/pageLife/distressReloads.ts";
  import { takeUpTab } from "./core/pageLife/tabCopy.ts";
  import { sendEarlyRequests } from "./startup/earlyRequests.ts";
  takeUpTab();
  countStart();
  void sendEarlyRequests(${JSON.stringify(facts)});
  new Intl.DateTimeFormat("en-US").format();`;

const ADD_STYLES =
  'import { addLaterStyles } from "./core/loading/laterStyles.ts"; if (location.pathname !== "/") void addLaterStyles();';

const FIRST_SCREEN = "views/home/home.view.ts";
/** On the web nothing is asked, and nobody is known, before it is there. */
const SIGN_IN_CLIENT = "network/oauth/client.ts";
const PUSH_WORKER = "notifications/push/pushWorker.ts";

const toBundleName = (module: string) => module.replace(/\.ts$/, "");

/** A browser fetches one file far sooner than the hundreds of modules in it. */
function planSiteBundles(graph: ModuleGraph, startUpScripts: string[]): Bundles {
  // The sign-in page runs its own module at once, so no other page may load it.
  const signIn = (graph.imports.get(PAGES.callback) ?? []).map(({ target }) => target);
  const lazy = listLazy(graph).filter((module) => module !== PAGES.index && module !== FIRST_SCREEN);
  const neededLater = lazy.flatMap((module) => listNeeded(graph, module));
  return planBundles(
    graph,
    {
      start: [...startUpScripts, ...signIn],
      app: [PAGES.index, FIRST_SCREEN],
      // Before what is shared, or it would wait for all of that.
      [toBundleName(SIGN_IN_CLIENT)]: [SIGN_IN_CLIENT],
      shared: neededLater.filter((module, position) => neededLater.indexOf(module) !== position),
      ...Object.fromEntries(lazy.map((module) => [toBundleName(module), [module]])),
    },
    [PAGES.callback, "settings.ts"],
  );
}

/** Pages and the module whose imports each preloads. */
const PAGES = { index: "app.ts", callback: "callback.ts", tos: undefined, privacy: undefined } as const;

/** One script with everything that it imports, for places that know no modules. */
async function bundle(
  options: Pick<BundleOptions, "entryPoints" | "stdin" | "globalName" | "keepNames">,
): Promise<string> {
  const { outputFiles } = await build({
    absWorkingDir: folder,
    bundle: true,
    write: false,
    format: "iife",
    target: "es2023",
    minify: true,
    ...options,
  });
  return outputFiles[0]?.text ?? "";
}

async function writeInlineScript(contents: string): Promise<string> {
  const code = await bundle({ stdin: { contents, resolveDir: folder, loader: "ts" } });
  return `<script>${code.trim()}</script>`;
}

async function writePluginSdk(files: SiteFiles): Promise<string> {
  const code = await bundle({
    entryPoints: ["plugin-sdk/index.ts"],
    globalName: "TavrelPlugin",
    keepNames: true,
  });
  const name = nameWithHash("tavrel-plugin", "js", code);
  files.set(`/plugin-sdk/${name}`, Buffer.from(code));
  return name;
}

async function joinStyles(parts: readonly string[]): Promise<string> {
  const sources = await Promise.all(
    parts.map((part) => readFile(join(folder, `styles/${part}.css`), "utf8")),
  );
  // Safari knows some properties only by names of its own.
  const target = ["es2023", "safari17"];
  return (await transform(sources.join("\n"), { loader: "css", minify: true, target })).code.trim();
}

/** Gives the link to the style sheet. */
function writeStyleSheet(files: SiteFiles, name: string, code: string): string {
  const address = `/styles/${nameWithHash(name, "css", code)}`;
  files.set(address, Buffer.from(code));
  return `<link rel="stylesheet" href="${address}" blocking="render">`;
}

/**
 * The page's own entry comes first, then what the first paint, the client and the most likely screen need. Links for the
 * other screens' modules wait in a template, which the client puts into the page when there is time for them.
 */
function writeModulePreloads(
  entry: string,
  scripts: string[],
  graph: ModuleGraph,
  addresses: Map<string, string>,
): string {
  const startUp = scripts.flatMap((module) => listNeeded(graph, module));
  const first = new Set([entry, ...startUp, ...listNeeded(graph, entry)]);
  const all = listNeeded(graph, entry, { withLazy: true });
  for (const soon of [FIRST_SCREEN, SIGN_IN_CLIENT]) {
    if (all.includes(soon)) for (const module of listNeeded(graph, soon)) first.add(module);
  }
  const addressesOf = (modules: Iterable<string>) =>
    new Set([...modules].map((module) => addresses.get(toSpecifier(module, graph))));
  const link = (address: string | undefined) => `<link rel="modulepreload" href="${address}">`;
  const firstAddresses = addressesOf(first);
  const later = [...addressesOf(all)].filter((address) => !firstAddresses.has(address)).map(link);
  return [
    ...[...firstAddresses].map(link),
    ...(later.length > 0 ? [`<template id="later-modules">${later.join("")}</template>`] : []),
  ].join("\n");
}

function describeOauthClient(hostName: string, keysUrl: string | null): object {
  return {
    client_id: `https://${hostName}/oauth-client-metadata.json`,
    client_name: "Tavrel",
    client_uri: `https://${hostName}`,
    logo_uri: `https://${hostName}/img/icon-512.png`,
    tos_uri: `https://${hostName}/tos.html`,
    policy_uri: `https://${hostName}/privacy.html`,
    redirect_uris: [`https://${hostName}/callback.html`],
    scope: OAUTH_SCOPES,
    grant_types: ["authorization_code", "refresh_token"],
    response_types: ["code"],
    ...(keysUrl
      ? {
          token_endpoint_auth_method: "private_key_jwt",
          token_endpoint_auth_signing_alg: "ES256",
          jwks_uri: keysUrl,
        }
      : { token_endpoint_auth_method: "none" }),
    application_type: "web",
    dpop_bound_access_tokens: true,
  };
}

/** The modules that the scripts of a page import. */
function findScripts(shell: string): string[] {
  return shell.match(/(?<="\/js\/)[^"]+(?=")/g) ?? [];
}

/** The page's import map: of the client's modules only those that a written file or a page still asks for by name. */
function writeImportMap(files: SiteFiles, shells: Iterable<string>, addresses: Map<string, string>): string {
  const findNames = (path: string, text: string) =>
    (text.match(/(?<=["'`])\.{0,2}\/[^"'`]+\.ts(?=["'`])/g) ?? []).map((name) =>
      posix.resolve(posix.dirname(path), name),
    );
  const scripts = [...files].filter(([path]) => path.startsWith(MODULES_PATH));
  const wanted = new Set([
    ...scripts.flatMap(([path, code]) => findNames(path, code.toString())),
    ...[...shells].flatMap((shell) => findNames("/", shell)),
  ]);
  const entries = [...addresses].filter(([name]) => !name.startsWith(MODULES_PATH) || wanted.has(name));
  return `<script type="importmap">${toScriptJson({ imports: Object.fromEntries(entries.sort()) })}</script>`;
}

/** Builds the deployable site of the Bluesky client. */
export async function buildSite({
  settings: given,
  hostName: host,
}: BuildOptions<ServiceSettings> = {}): Promise<BuiltSite> {
  const settings: ServiceSettings = { ...publicSettings, ...given };
  const hostName = host ?? new URL(settings.publicSiteUrl).host;
  const files = await readFolder(join(folder, "public"));

  const shells = new Map<string, string>();
  for (const name of Object.keys(PAGES)) {
    shells.set(name, await readFile(join(folder, `${name}.html`), "utf8"));
  }
  const entries = new Set(
    [...shells.values()].flatMap((shell) => shell.match(/(?<="\/js\/)[^"]+(?=")/g) ?? []),
  );
  const graph = await readModuleGraph(folder, [...entries]);
  // Without it in the graph the first posts would come from a bundle of their own, and later.
  if (!graph.imports.has(FIRST_SCREEN)) throw new Error(`${FIRST_SCREEN} is no module of the client`);
  const replacements = new Map(
    given ? [["settings.ts", `export const settings = ${JSON.stringify(settings)};`]] : [],
  );

  const bundles = planSiteBundles(graph, findScripts(shells.get("index") ?? ""));
  const headStart = writeHeadStart({
    hostAppHostName: settings.hostAppHostName,
    appViewServiceDid: `${settings.appViewDid}#bsky_appview`,
    labelerDid: settings.labelerDid,
    pageSize: FEED_PAGE_SIZE + 1,
    timelineUri: FOLLOWING_FEED_URI,
  });
  const libraries = await readLibraries(folder, graph);
  const [modules, firstStyles, laterStyles, pluginSdkFileName, version] = await Promise.all([
    writeModules(files, folder, {
      graph,
      replacements,
      libraries,
      bundles,
      firstBundles: ["start", "app"],
      pages: shells.values(),
    }),
    joinStyles(FIRST_STYLES),
    joinStyles(LATER_STYLES),
    writePluginSdk(files),
    readVersion(folder),
  ]);
  const [watchdog, storage, start, addStyles] = await Promise.all(
    [ARM_WATCHDOG, REPLACE_STORAGE, headStart, ADD_STYLES].map(writeInlineScript),
  );
  const addresses = new Map([...modules].map(([target, address]) => [toSpecifier(target, graph), address]));

  const importMap = writeImportMap(files, shells.values(), addresses);
  const env: BuildEnvironment = {
    hostName,
    gitCommit: readCommit(folder),
    environment: "production",
    version,
    pluginSdkFileName,
    oauthScopes: OAUTH_SCOPES,
    oauthOptionalScopes: OAUTH_OPTIONAL_SCOPES,
    playwright: false,
    useConfidentialOauth: settings.oauthKeysUrl !== null,
  };
  const firstSheet = writeStyleSheet(files, "first", firstStyles);
  const laterSheet = writeStyleSheet(files, "later", laterStyles);
  const previewImage = escapeAttribute(`${settings.publicSiteUrl}/img/link-preview.png`);

  for (const [name, shell] of shells) {
    const entry = PAGES[name as keyof typeof PAGES];
    const isClient = name === "index";
    const preloads =
      entry && graph.imports.has(entry)
        ? writeModulePreloads(entry, findScripts(shell), graph, addresses)
        : "";
    // The sign-in page hands a sign-in begun on a developer's machine back to it, in a released build too.
    const environment = name === "callback" ? "development" : "production";
    const page = writePage(shell, {
      "import-map": importMap,
      // In the client's page itself the first styles come while the line would only wait for the first scripts.
      styles: isClient
        ? `<style>${firstStyles}</style>\n<template id="later-styles">${laterSheet}</template>\n${addStyles}`
        : `${firstSheet}\n${laterSheet}`,
      preloads,
      "preview-image": `<meta property="og:image" content="${previewImage}">
<meta property="og:image:width" content="1200">
<meta property="og:image:height" content="630">
<meta name="twitter:image" content="${previewImage}">`,
      watchdog: watchdog ?? "",
      env: `${storage}
<script>globalThis.env = ${toScriptJson({ ...env, environment })};</script>${isClient ? `\n${start}` : ""}`,
    });
    files.set(`/${name}.html`, Buffer.from(page));
  }

  files.set("/sw.js", Buffer.from(await bundle({ entryPoints: [PUSH_WORKER] })));
  files.set("/plugin-sandbox.html", await readFile(join(folder, "plugin-sandbox.html")));
  const emojiData = createRequire(join(folder, "package.json")).resolve(
    "emoji-picker-element-data/en/emojibase/data.json",
  );
  files.set("/emoji-data/en.json", await readFile(emojiData));
  files.set("/version.json", Buffer.from(JSON.stringify({ version })));
  files.set(
    "/oauth-client-metadata.json",
    Buffer.from(JSON.stringify(describeOauthClient(hostName, settings.oauthKeysUrl), null, 2)),
  );

  return { files, problems: graph.missing.map((missing) => `missing module: ${missing}`) };
}
