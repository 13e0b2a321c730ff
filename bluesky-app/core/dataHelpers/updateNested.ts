/**
 * A copy of a nested value in which `updater` may replace objects. What it returns in an object's place is
 * taken as it is; an object that it returns unchanged is copied and its members are visited.
 */
export function updateNested<T>(value: T, updater: (value: unknown) => unknown): T {
  // The updater answers for the shape of what it puts in; everything else keeps the shape it had.
  return update(value, updater) as T;
}

function update(value: unknown, updater: (value: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map((item) => update(item, updater));
  const updated = updater(value);
  if (updated !== value || typeof value !== "object" || value === null) return updated;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, update(member, updater)]));
}
