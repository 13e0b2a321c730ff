import {
  getMessageId,
  listArguments,
  type MessagePart,
  parseMessage,
  writeMessage,
} from "../messageFormat.ts";
import type { Catalog } from "./catalogFile.ts";
import { readPo } from "./po.ts";

/** While somebody works on the client it is built over and over, with nearly the same texts. */
const parsedTexts = new Map<string, MessagePart[]>();

export interface Translation {
  catalog: Catalog;
  problems: string[];
}

/** Compiles a language's source catalog. What it lacks or gets wrong stays English. */
export function translate(english: Catalog, content: string): Translation {
  const problems: string[] = [];
  const translated = readPo(content).flatMap(({ context, source, translation }) => {
    try {
      const id = context ?? getMessageId(parse(source));
      const original = english[id];
      // A text that the client no longer shows, or one that nobody has translated yet.
      if (!original || !translation) return [];
      const parts = fillEmptyPlurals(parse(translation));
      const unknown = findUnknown(original, parts);
      const mistakes = findMistakes(parts);
      if (unknown.length > 0) {
        mistakes.push(`names ${unknown.join(", ")}, which "${writeMessage(original)}" lacks`);
      }
      if (mistakes.length === 0) return [[id, parts] as const];
      problems.push(`"${translation}" ${mistakes.join(" and ")}`);
    } catch (error) {
      problems.push(`"${translation}" is no message: ${error instanceof Error ? error.message : error}`);
    }
    return [];
  });
  return { catalog: { ...english, ...Object.fromEntries(translated) }, problems };
}

function parse(text: string): MessagePart[] {
  const parts = parsedTexts.get(text) ?? parseMessage(text);
  parsedTexts.set(text, parts);
  return parts;
}

function findUnknown(original: MessagePart[], translated: MessagePart[]): string[] {
  const known = listArguments(original);
  const used = listArguments(translated);
  return [
    ...[...used.values].filter((name) => !known.values.has(name)).map((name) => `{${name}}`),
    ...[...used.tags].filter((key) => !known.tags.has(key)).map((key) => `<${key}>`),
  ];
}

/** What would leave a hole in the text, or show a value's name in place of the value. */
function findMistakes(parts: MessagePart[]): string[] {
  return parts.flatMap((part) => {
    if (typeof part === "string") {
      return /[{}]/.test(part) ? [`shows "${part}" as it stands: write ’ for an apostrophe`] : [];
    }
    if (part.length === 1) return [];
    const [name, kind, cases] = part;
    const hole = kind === "plural" && !cases.other ? [`has no "other" case for {${name}}`] : [];
    return [...hole, ...Object.values(cases).flatMap(findMistakes)];
  });
}

/** A plural case that was left empty means the usual one: leave it out, and that is taken. */
function fillEmptyPlurals(parts: MessagePart[]): MessagePart[] {
  return parts.map((part) => {
    if (typeof part === "string" || part.length === 1) return part;
    const [name, kind, cases] = part;
    const kept = Object.entries(cases).filter(
      ([key, value]) => kind === "select" || key === "other" || value.length > 0,
    );
    return [name, kind, Object.fromEntries(kept.map(([key, value]) => [key, fillEmptyPlurals(value)]))];
  });
}
