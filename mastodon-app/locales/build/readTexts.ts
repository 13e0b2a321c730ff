import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Catalog } from "./catalogFile.ts";
import { type FoundText, type FoundTexts, findTexts } from "./findTexts.ts";
import { type PoEntry, writePo } from "./po.ts";

const NOT_SHOWN = /(^|\/)(node_modules|dist|flows)\/|\.test\.tsx?$|\.d\.ts$/;

/** All texts of a client by the modules that show them. */
export interface ClientTexts {
  modules: Map<string, FoundText[]>;
  problems: string[];
}

/** Reads every module in a folder and finds its texts. */
export async function readTexts(folder: string): Promise<ClientTexts> {
  const entries = await readdir(folder, { recursive: true });
  const paths = entries.filter((path) => /\.tsx?$/.test(path) && !NOT_SHOWN.test(path)).sort();
  const found = await Promise.all(
    paths.map(
      async (path): Promise<[string, FoundTexts]> => [
        path,
        findTexts(await readFile(join(folder, path), "utf8"), path),
      ],
    ),
  );
  const modules = new Map(found.flatMap(([path, { texts }]) => (texts.length > 0 ? [[path, texts]] : [])));
  return { modules, problems: [...found.flatMap(([, { problems }]) => problems), ...findClashes(modules)] };
}

/** One id for two texts would show one in place of the other. */
function findClashes(modules: Map<string, FoundText[]>): string[] {
  const known = new Map<string, string>();
  return [...modules].flatMap(([path, texts]) =>
    texts.flatMap(({ id, text, line }) => {
      const other = known.get(id) ?? text;
      known.set(id, other);
      return other === text ? [] : `${path}:${line}: "${text}" has the id ${id} of "${other}"`;
    }),
  );
}

/** The English catalog. */
export function toCatalog({ modules }: ClientTexts): Catalog {
  return Object.fromEntries([...modules.values()].flat().map(({ id, parts }) => [id, parts]));
}

/** The source table of all English texts, for those who translate them. */
export function writeSourceTable({ modules }: ClientTexts): string {
  const entries = new Map<string, PoEntry>();
  for (const [path, texts] of modules) {
    for (const { id, text, isNamed } of texts) {
      const entry = entries.get(id) ?? {
        ...(isNamed && { context: id }),
        source: text,
        translation: text,
        references: [],
      };
      entries.set(id, { ...entry, references: [...new Set([...(entry.references ?? []), path])] });
    }
  }
  const sorted = [...entries.values()].sort((a, b) => (toKey(a) < toKey(b) ? -1 : 1));
  return writePo("en", sorted);
}

function toKey({ source, context = "" }: PoEntry): string {
  return `${source}\n${context}`;
}
