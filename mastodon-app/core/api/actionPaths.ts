import type { ActionDispatcher, AnyAction } from "masto/interfaces/index.js";

/** What the platform asks every object for; no path has such a segment. */
const FOREIGN_NAMES = new Set([
  "then",
  "catch",
  "finally",
  "toJSON",
  "toString",
  "valueOf",
  "constructor",
  "prototype",
]);

/**
 * Turns `client.v1.accounts.$select(id).follow(…)` into an action on the path "/api/v1/accounts/ID". A selected value
 * fills one segment, whatever stands in it, so that no prepared link can lead a request elsewhere.
 */
export function createActionPaths<Client>(
  dispatcher: ActionDispatcher<AnyAction>,
  segments: string[],
): Client;
export function createActionPaths(dispatcher: ActionDispatcher<AnyAction>, segments: string[]): unknown {
  return new Proxy(() => {}, {
    get: (_, name) =>
      typeof name === "symbol" || FOREIGN_NAMES.has(name)
        ? undefined
        : createActionPaths(dispatcher, [...segments, toSnakeCase(name)]),
    apply(_, __, args) {
      const last = segments.at(-1);
      if (last === "$select") {
        return createActionPaths(dispatcher, [...segments.slice(0, -1), ...args.map(toSegment)]);
      }
      const raw = last === "$raw";
      const named = raw ? segments.slice(0, -1) : segments;
      const [data, meta] = args;
      return dispatcher.dispatch({
        type: named.at(-1) ?? "",
        path: `/${named.slice(0, -1).join("/")}`,
        data,
        meta,
        raw,
      });
    },
  });
}

function toSnakeCase(name: string): string {
  return name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
}

function toSegment(value: unknown): string {
  const text = String(value);
  if (["", ".", ".."].includes(text)) throw new Error(`"${text}" can't be part of an address`);
  return encodeURIComponent(text);
}
