/** Plugins send what they like: these read one value of a message without ever failing. */

export function readText(value: unknown): string {
  if (typeof value === "string") return value;
  try {
    return String(value);
  } catch {
    // An object can carry members that keep it from being turned into text.
    return Object.prototype.toString.call(value);
  }
}

/** Null and absent stay as they are. */
export const readOptionalText = (value: unknown): string | null =>
  value === null || value === undefined ? null : readText(value);

/** A number that no handler has, when the message names none. */
export const readHandlerId = (value: unknown): number => (typeof value === "number" ? value : Number.NaN);

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);
