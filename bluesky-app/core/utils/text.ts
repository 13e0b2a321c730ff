const encoder = new TextEncoder();
const decoder = new TextDecoder("utf-8", { ignoreBOM: true });
/** Made for the first text that is taken apart: making it takes a slow phone longer than drawing a post. */
let segmenter: Intl.Segmenter | undefined;

const MAX_EMOJI_ONLY_LENGTH = 15;
const EMOJI_ONLY = /^(?:\p{Emoji_Presentation}|\p{Extended_Pictographic}|\u{FE0F}|\u{200D})+$/u;

type ClassDefinition = string | Record<string, unknown> | null | undefined;

/** A class attribute made of texts and of objects whose members say which names apply. */
export function classnames(...definitions: ClassDefinition[]): string {
  const names: string[] = [];
  for (const definition of definitions) {
    if (definition === null || definition === undefined || definition === "") continue;
    if (typeof definition === "string") names.push(definition);
    else if (typeof definition === "object") {
      names.push(...Object.keys(definition).filter((name) => definition[name]));
    } else throw new Error("Invalid classname definition");
  }
  return names.join(" ").trim();
}

export function kebabCase(text: string): string {
  return text.replace(/([a-z])(?=[A-Z])/g, "$1-").toLowerCase();
}

export function getByteLength(text: string): number {
  return encoder.encode(text).length;
}

/** The UTF-8 offset of an index in UTF-16 code units. */
export function getByteIndex(text: string, index: number): number {
  return getByteLength(text.slice(0, index));
}

/** The index in UTF-16 code units of a UTF-8 offset. */
export function getIndexFromByteIndex(text: string, byteIndex: number): number {
  return sliceByByte(text, 0, byteIndex).length;
}

export function sliceByByte(text: string, start: number, end?: number): string {
  return decoder.decode(encoder.encode(text).slice(start, end));
}

/** The letters as people see them. */
export function splitGraphemes(text: string): string[] {
  if (!("Segmenter" in Intl)) return [...text];
  segmenter ??= new Intl.Segmenter("en", { granularity: "grapheme" });
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}

export function graphemeCount(text: string): number {
  return splitGraphemes(text).length;
}

export function isOnlyEmoji(text: string): boolean {
  return text.length <= MAX_EMOJI_ONLY_LENGTH && EMOJI_ONLY.test(text);
}

/** The address in its standard form when it is one of the web, else an empty text. */
export function sanitizeUri(text: string): string {
  if (!URL.canParse(text)) return "";
  const url = new URL(text);
  return url.protocol === "http:" || url.protocol === "https:" ? url.href : "";
}

export function requireArg(methodName: string, argumentName: string, value: unknown): void {
  if (!value) throw new Error(`${methodName} requires a ${argumentName}`);
}

function shorten(quotient: number, suffix: string): string {
  const [whole, fraction = "0"] = String(quotient).split(".");
  return fraction[0] === "0" ? `${whole}${suffix}` : `${whole}.${fraction[0]}${suffix}`;
}

/** 1234 as 1.2K; digits beyond the first are dropped, never rounded up. */
export function formatLargeNumber(number: number): number | string {
  if (number >= 1_000_000) return shorten(number / 1_000_000, "M");
  return number >= 1000 ? shorten(number / 1000, "K") : number;
}

export function formatNumNotifications(count: number): number | string {
  return count >= 30 ? "30+" : count;
}

/** Compares the first three numbers of two versions; what follows a hyphen does not count. */
export function compareVersions(a: string | null | undefined, b: string | null | undefined): number {
  const toNumbers = (version: string | null | undefined) =>
    (version ?? "")
      .split("-", 1)
      .join("")
      .split(".")
      .map((part) => Math.max(0, Number.parseInt(part, 10) || 0));
  const [first, second] = [toNumbers(a), toNumbers(b)];
  for (let position = 0; position < 3; position++) {
    const difference = (first[position] ?? 0) - (second[position] ?? 0);
    if (difference !== 0) return Math.sign(difference);
  }
  return 0;
}
