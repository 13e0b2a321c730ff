/** That member of a foreign JSON object when it is a text. */
export function readText(value: unknown, member: string): string | undefined {
  if (typeof value !== "object" || value === null || !Object.hasOwn(value, member)) return undefined;
  const text: unknown = Reflect.get(value, member);
  return typeof text === "string" ? text : undefined;
}
