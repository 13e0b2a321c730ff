import { requireArg } from "../../core/utils.ts";
import { isRecord, readText } from "../readers.ts";

/** What a plugin hands to one of the client's methods, by name. */
export type Fields = Record<string, unknown>;

export const readFields = (value: unknown): Fields => (isRecord(value) ? value : {});

export function requireText(method: string, name: string, fields: Fields): string {
  requireArg(method, name, fields[name]);
  return readText(fields[name]);
}
