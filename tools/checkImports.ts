import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";

/**
 * The client's layers, lowest first. A module belongs to the first layer of which a pattern matches its path; it
 * may import from its own layer and from those below. What a lower layer needs from above is handed to it.
 */
export const LAYERS: [name: string, ...patterns: RegExp[]][] = [
  ["app", /^(app|routes|startup\/start)\.ts$/],
  ["screens", /^views\//, /^mainLayout\.ts$/],
  [
    "dialogs, services, handlers and plugins",
    /^components\/(post-composer|chat-input|rich-text-input|image-cropper|(list-)?form-sheet|plugin-(?!slot|rich-text)[a-z-]+)\b/,
    /^components\/(?!lightbox)[a-z-]+-dialog\b/,
    /^(plugins|interactionHandlers|push)\//,
    /^(postSeenObserver|interactionHandlers)\.ts$/,
    /^[a-zA-Z]+(Service|ServiceManager|Monitor)\.ts$/,
    /^modals\/joinChatModal\.ts$/,
  ],
  [
    "templates and components",
    /^templates\/(?!icons\b)/,
    /^components\//,
    /^modals\/(whoCanReply|profileList)Modal\.ts$/,
    /^floatingCard\.ts$/,
  ],
  ["data layer", /^dataLayer\//, /^(richTextHelpers|embedHelpers|postCreator|drafts|draftMediaStore)\.ts$/],
  [
    "network and identity",
    /^(api|atproto|auth|oauth)\b/,
    /^(callback|appViewConfig|constellation|slingshot)\.ts$/,
  ],
  ["foundation", /./],
];

/** Types of what the screens are handed; anybody may name them. */
const FREE_TYPES = "viewContext.ts";

/** Apart from the layers: the SDK runs inside plugins, the push worker outside of any page. */
const OUTSIDE =
  /^(plugin-sdk\/|push\/pushWorker\.ts$|dist\/|flows\/|node_modules\/)|\.test\.ts$|\/?test[A-Z]\w*\.ts$|\.d\.ts$/;

const IMPORT = /(?:^|[\s;}])(?:from|import)\s*\(?\s*"(\.[^"]+)"/g;

export function findLayer(path: string): number {
  return LAYERS.findIndex(([, ...patterns]) => patterns.some((pattern) => pattern.test(path)));
}

/** Says what is wrong with the import of `target` in `path`, if anything is. */
export function judgeImport(path: string, target: string): string | undefined {
  if (target === FREE_TYPES || OUTSIDE.test(target)) return undefined;
  const from = findLayer(path);
  const to = findLayer(target);
  if (to >= from) return undefined;
  return `${path} (${LAYERS[from]?.[0]}) imports ${target} from above (${LAYERS[to]?.[0]})`;
}

export function checkImports(folder: string): string[] {
  const paths = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter(
    (path) => path.endsWith(".ts") && !OUTSIDE.test(path) && path !== FREE_TYPES,
  );
  return paths.flatMap((path) => {
    const source = readFileSync(join(folder, path), "utf8");
    return [...source.matchAll(IMPORT)].flatMap(([, specifier = ""]) => {
      const target = resolve("/", dirname(path), specifier).slice(1);
      return judgeImport(path, target) ?? [];
    });
  });
}

if (process.argv[1] === import.meta.filename) {
  const faults = checkImports(resolve(import.meta.dirname, "../bluesky-app"));
  for (const fault of faults) console.error(fault);
  if (faults.length > 0) process.exitCode = 1;
}
