import { readFile, writeFile } from "node:fs/promises";
import { join, relative, resolve } from "node:path";
import type { Plugin } from "vite";
import { LOCALES } from "../../core/i18n/locales.ts";
import { writeCatalogFile, writeMessages } from "./catalogFile.ts";
import type { FoundText } from "./findTexts.ts";
import { accentMessage } from "./pseudoLocale.ts";
import { readTexts, toCatalog, writeSourceTable } from "./readTexts.ts";
import { translate } from "./translate.ts";

/** Languages with a catalog that the interface doesn't offer. */
const OTHER_CODES = ["hu-HU", "oc-FR", "tok"];
const PSEUDO_LOCALE = "pseudo-LOCALE";
/** Compiles texts while the client runs from its sources; the build puts finished catalogs in its place. */
const RUNTIME_MODULE = resolve(import.meta.dirname, "../catalogs.ts");

export interface MessageBuild {
  /** Puts the id of each text in its place. A module brings its English texts along, so that none comes before it's needed. */
  plugin: Plugin;
  /** The catalogs of the other languages, by their path in the site. */
  files: Map<string, string>;
  problems: string[];
}

/**
 * Makes the message catalogs of a client, whose folder has the source catalogs in "locales". The English one there is
 * written anew from the texts in the code, for translators and for everybody who wants to read them side by side.
 */
export async function buildMessages(folder: string): Promise<MessageBuild> {
  const texts = await readTexts(folder);
  const english = toCatalog(texts);
  await writeWhenChanged(join(folder, "locales/en.po"), writeSourceTable(texts));
  const problems = [...texts.problems];
  const pseudo = Object.entries(english).map(([id, parts]) => [id, accentMessage(parts)]);
  const catalogs = new Map([[PSEUDO_LOCALE, Object.fromEntries(pseudo)]]);
  for (const code of [...LOCALES.map(({ code }) => code), ...OTHER_CODES]) {
    const content = await readFile(join(folder, `locales/${code}.po`), "utf8").catch(() => "");
    const translation = translate(english, content);
    catalogs.set(code, translation.catalog);
    problems.push(...translation.problems.map((problem) => `${code}: ${problem}`));
  }

  const files = new Map<string, string>();
  const addresses: Record<string, string> = {};
  for (const [code, catalog] of catalogs) {
    const { name, content } = writeCatalogFile(code, catalog);
    addresses[code] = `locales/${name}`;
    files.set(`locales/${name}`, content);
  }
  const runtime = `export const ENGLISH_MESSAGES = {};
export const addEnglish = (messages) => Object.assign(ENGLISH_MESSAGES, messages);
export const catalogFiles = ${JSON.stringify(addresses)};
export const findMessage = (id) => ({ id });
export const nameMessage = (text, id) => id;`;

  const plugin: Plugin = {
    name: "messages",
    enforce: "pre",
    async load(path) {
      if (path === RUNTIME_MODULE) return runtime;
      const found = texts.modules.get(relative(folder, path));
      if (!found) return undefined;
      const own = writeMessages(Object.fromEntries(found.map(({ id, parts }) => [id, parts])));
      return `import { addEnglish } from ${JSON.stringify(RUNTIME_MODULE)}; addEnglish(${own});
${replaceTexts(await readFile(path, "utf8"), found)}`;
    },
  };
  return { plugin, files, problems };
}

/** The site is built anew whenever a source has changed: this one must not by itself. */
async function writeWhenChanged(path: string, content: string): Promise<void> {
  const current = await readFile(path, "utf8").catch(() => undefined);
  if (current !== content) await writeFile(path, content);
}

export function replaceTexts(source: string, texts: FoundText[]): string {
  let end = 0;
  const pieces = [...texts]
    .sort((a, b) => a.start - b.start)
    .flatMap((text) => {
      const before = source.slice(end, text.start);
      end = text.end;
      return [before, JSON.stringify(text.id)];
    });
  return [...pieces, source.slice(end)].join("");
}
