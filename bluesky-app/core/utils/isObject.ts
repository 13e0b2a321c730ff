/** For what came from outside: whether members can be read from it. Lists count, too. */
export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;
