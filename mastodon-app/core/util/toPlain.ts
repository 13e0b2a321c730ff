import { isPlainObject } from "./isPlainObject.ts";

/** Copies a value without what makes it reactive. Files, buffers and dates stay the same objects. */
export function toPlain(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(toPlain);
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, toPlain(member)]));
}
