import { isRecord } from "../readers.ts";

export interface PluginFont {
  /** The name that the plugin's styles use. */
  family: string;
  /** A path in the plugin's repository. */
  file: string;
  /** Checked where the font is put to use, like `style`. */
  weight?: string;
  style?: string;
}
export interface PluginManifest {
  id: string;
  name: string;
  /** Also the name of the release that holds this version's files. */
  version: string;
  author?: string;
  description?: string;
  /** What the plugin asks for, not read yet. */
  permissions?: unknown;
  fonts?: PluginFont[];
}

const REQUIRED_MANIFEST_FIELDS = ["id", "name", "version"] as const;
const FONT_FILE = /\.woff2?$/i;

/** A path that stays inside its folder. */
function isRelativePath(path: unknown): path is string {
  if (typeof path !== "string" || path.includes("://")) return false;
  return path.split("/").every((segment) => segment !== "" && segment !== "." && segment !== "..");
}

function parseFontEntry(entry: unknown, index: number): PluginFont {
  const fail = (reason: string) => new Error(`fonts[${index}] ${reason}`);
  if (!isRecord(entry)) throw fail("must be an object");
  const { family, file } = entry;
  if (typeof family !== "string" || !family) throw fail('missing required field "family"');
  if (typeof file !== "string" || !file) throw fail('missing required field "file"');
  if (!FONT_FILE.test(file)) throw fail("file must end in .woff2 or .woff");
  if (!isRelativePath(file)) throw fail("file must be a relative path");
  return { ...entry, family, file };
}

/** The texts that entries of a foreign list may carry; anything else in their place is left out. */
export function readTexts<Name extends string>(
  source: Record<string, unknown>,
  names: readonly Name[],
): Partial<Record<Name, string>> {
  const texts: Partial<Record<Name, string>> = {};
  for (const name of names) {
    const value = source[name];
    if (typeof value === "string") texts[name] = value;
  }
  return texts;
}

/** Fails with the first thing that is wrong. */
export function parsePluginManifest(pluginId: string, manifest: unknown): PluginManifest {
  const source = isRecord(manifest) ? manifest : {};
  for (const field of REQUIRED_MANIFEST_FIELDS) {
    if (typeof source[field] !== "string") throw new Error(`missing required field "${field}"`);
  }
  const { author, description, fonts, ...members } = source;
  const { id = "", name = "", version = "" } = readTexts(source, REQUIRED_MANIFEST_FIELDS);
  if (id !== pluginId) throw new Error(`manifest id "${id}" does not match plugin id "${pluginId}"`);
  if (fonts !== undefined && !Array.isArray(fonts)) throw new Error("fonts must be an array");
  return {
    ...members,
    id,
    name,
    version,
    ...readTexts(source, ["author", "description"]),
    ...(fonts ? { fonts: fonts.map(parseFontEntry) } : {}),
  };
}
