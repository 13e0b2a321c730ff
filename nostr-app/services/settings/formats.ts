/**
 * How a value is written as text, or as no entry at all (null). What can't be read gives `undefined`, and the setting
 * keeps its default.
 */
export interface Format<T> {
  read: (text: string) => T | undefined;
  write: (value: T) => string | null;
}

export const plainText: Format<string> = { read: (text) => text, write: (text) => text };

/** On or off; anything but the exact other word reads as the default. */
export function flag(isOnByDefault: boolean): Format<boolean> {
  return { read: (text) => (isOnByDefault ? text !== "false" : text === "true"), write: String };
}

export function oneOf<T extends string>(choices: Record<string, T>): Format<T> {
  return {
    read: (text) => Object.values(choices).find((choice) => choice === text),
    write: (choice) => choice,
  };
}

export function wholeNumber(min: number, max: number): Format<number | null> {
  return {
    read: (text) => {
      const value = /^\d+$/.test(text) ? Number(text) : Number.NaN;
      return value >= min && value <= max ? value : undefined;
    },
    write: (value) => (value === null ? null : String(value)),
  };
}

export function parseJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "");
  } catch {
    return undefined;
  }
}

/** A value whose form `check` knows; it gives `undefined` for any other. */
export function json<T>(check: (value: unknown) => T | undefined): Format<T> {
  return { read: (text) => check(parseJson(text)), write: (value) => JSON.stringify(value) };
}

export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export const readAsText = (value: unknown) => (typeof value === "string" ? value : undefined);
export const readAsNumber = (value: unknown) => (typeof value === "number" ? value : undefined);

/** A list without the entries that can't be read. */
export function listOf<T>(readEntry: (value: unknown) => T | undefined): (value: unknown) => T[] | undefined {
  return (value) => {
    if (!Array.isArray(value)) return undefined;
    return value.map(readEntry).filter((entry) => entry !== undefined);
  };
}

/** A list of texts and nothing else. */
export function readTexts(value: unknown): string[] | undefined {
  const texts = listOf(readAsText)(value);
  return Array.isArray(value) && texts?.length === value.length ? texts : undefined;
}

/** An object that maps names to entries, without those that can't be read. */
export function mapOf<T>(
  readEntry: (value: unknown) => T | undefined,
): (value: unknown) => Record<string, T> | undefined {
  return (value) => {
    if (!isObject(value)) return undefined;
    const entries = Object.entries(value).flatMap(([name, entry]) => {
      const read = readEntry(entry);
      return read === undefined ? [] : [[name, read] as const];
    });
    return Object.fromEntries(entries);
  };
}
