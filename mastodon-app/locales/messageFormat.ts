import { type CompiledMessage, compileMessageOrThrow } from "@lingui/message-utils/compileMessage";
import { generateMessageId } from "@lingui/message-utils/generateMessageId";

type Cases = Record<string, MessagePart[]>;

/**
 * A piece of a message as the catalogs hold it: a text, the name of a value, or cases from which a value chooses. "#"
 * by itself in a plural stands for the number.
 */
export type MessagePart = string | [name: string] | [name: string, kind: "plural" | "select", cases: Cases];

/** Reads a message in ICU MessageFormat. Throws when it is none, or uses more of it than the catalogs know. */
export function parseMessage(text: string): MessagePart[] {
  return toParts(compileMessageOrThrow(text));
}

function toParts(compiled: CompiledMessage): MessagePart[] {
  return compiled.map((part) => {
    if (typeof part === "string") return part;
    const [name, kind, cases] = part;
    if (kind === undefined) return [name];
    if ((kind !== "plural" && kind !== "select") || !isCases(cases) || cases.offset) {
      throw new Error(`The catalogs know no "${kind}" like that of "${name}"`);
    }
    const { offset: _, ...own } = cases;
    const parts = Object.entries(own).map(([key, value]) => [key, toParts(value)]);
    return [name, kind, Object.fromEntries(parts)];
  });
}

function isCases(value: unknown): value is Record<string, CompiledMessage> & { offset?: unknown } {
  return typeof value === "object" && value !== null;
}

/** Writes a message as `parseMessage` reads it, always in the same way. */
export function writeMessage(parts: MessagePart[]): string {
  return parts
    .map((part) => {
      if (typeof part === "string") return part;
      if (part.length === 1) return `{${part[0]}}`;
      const [name, kind, cases] = part;
      const written = Object.entries(cases).map(
        ([key, value]) => `${/^\d+$/.test(key) ? "=" : ""}${key} {${writeMessage(value)}}`,
      );
      return `{${name}, ${kind}, ${written.join(" ")}}`;
    })
    .join("");
}

/** The id under which the catalogs hold a message: the start of its SHA-256 digest in URL-safe Base64. */
export function getMessageId(parts: MessagePart[]): string {
  return generateMessageId(writeMessage(parts)).replaceAll("+", "-").replaceAll("/", "_");
}

/** What whoever shows a message has to give: values by their names, and elements by the keys of the tags. */
export function listArguments(parts: MessagePart[]): { values: Set<string>; tags: Set<string> } {
  const values = new Set<string>();
  const tags = new Set<string>();
  const read = (some: MessagePart[]) => {
    for (const part of some) {
      if (typeof part !== "string") {
        values.add(part[0]);
        if (part.length === 3) Object.values(part[2]).forEach(read);
      } else for (const [, key = ""] of part.matchAll(/<([a-zA-Z0-9]+)\/?>/g)) tags.add(key);
    }
  };
  read(parts);
  return { values, tags };
}
