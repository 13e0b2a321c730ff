import { createHash } from "node:crypto";
import type { MessagePart } from "../messageFormat.ts";

/** The compiled messages of one language by their ids. */
export type Catalog = Record<string, MessagePart[]>;

/** Characters that an editor or a reader would take for something else. */
const INVISIBLE = /\u00A0|\u200B|\u200C|\u202F|\uFE0F/g;

const showInvisible = (text: string): string =>
  text.replace(
    INVISIBLE,
    (character) => `\\u${character.charCodeAt(0).toString(16).toUpperCase().padStart(4, "0")}`,
  );

/** Writes the few messages of a module as an object in its code. */
export const writeMessages = (catalog: Catalog): string => showInvisible(JSON.stringify(catalog));

/** Writes a catalog as the expression that gives it: one text, which the browser reads faster than code. */
function writeCatalog(catalog: Catalog): string {
  const sorted = Object.fromEntries(Object.entries(catalog).sort(([a], [b]) => (a < b ? -1 : 1)));
  const text = showInvisible(JSON.stringify(sorted).replace(/[\\`]|\$(?=\{)/g, "\\$&"));
  return `JSON.parse(\`${text}\`)`;
}

/** The module that holds a language's catalog, under a name that changes with its content. */
export function writeCatalogFile(code: string, catalog: Catalog): { name: string; content: string } {
  const content = `const messages=${writeCatalog(catalog)};export{messages};\n`;
  const hash = createHash("sha256").update(content).digest("base64url").slice(0, 8);
  return { name: `${code}-${hash}.js`, content };
}
