type KeyOf<Item> = ((item: Item) => unknown) | keyof Item;

function keyFunction<Item>(by: KeyOf<Item>): (item: Item) => unknown {
  return typeof by === "function" ? by : (item) => item[by];
}

/** Keeps the first item of each key, in list order; without `by` the item is its own key. */
export function unique<Item>(items: readonly Item[], { by }: { by?: KeyOf<Item> } = {}): Item[] {
  const toKey = by ? keyFunction(by) : (item: Item) => item;
  const seen = new Set<unknown>();
  return items.filter((item) => {
    const key = toKey(item);
    if (seen.has(key)) return false;
    seen.add(key);
    return true;
  });
}

export function groupBy<Item, Key>(items: readonly Item[], by: (item: Item) => Key): Map<Key, Item[]>;
export function groupBy<Item, Name extends keyof Item>(
  items: readonly Item[],
  by: Name,
): Map<Item[Name], Item[]>;
export function groupBy<Item>(items: readonly Item[], by: KeyOf<Item>): Map<unknown, Item[]> {
  const toKey = keyFunction(by);
  const groups = new Map<unknown, Item[]>();
  for (const item of items) {
    const key = toKey(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

type Comparable = number | string | bigint | boolean | Date;

/** -1, 0 or 1 by less-than and greater-than; values that do not compare count as equal. */
function compare(a: unknown, b: unknown): number {
  const [first, second] = [a as Comparable, b as Comparable];
  if (first < second) return -1;
  return first > second ? 1 : 0;
}

export function sortBy<Item>(
  items: readonly Item[],
  by: KeyOf<Item>,
  { direction = "asc" }: { direction?: "asc" | "desc" } = {},
): Item[] {
  if (direction !== "asc" && direction !== "desc") throw new Error(`Invalid direction: ${direction}`);
  const toKey = keyFunction(by);
  const sign = direction === "asc" ? 1 : -1;
  return [...items].sort((a, b) => sign * compare(toKey(a), toKey(b)));
}

/** The first item with the greatest key. */
export function maxBy<Item>(items: readonly Item[], by: KeyOf<Item>): Item | null {
  const toKey = keyFunction(by);
  const [first, ...others] = items;
  if (first === undefined) return null;
  return others.reduce((best, item) => (compare(toKey(item), toKey(best)) > 0 ? item : best), first);
}

export function batch<Item>(items: readonly Item[], size: number): Item[][] {
  const slices: Item[][] = [];
  for (let start = 0; start < items.length; start += size) slices.push(items.slice(start, start + size));
  return slices;
}

export function shallowEquals(a: unknown, b: unknown): boolean {
  if (Object.is(a, b) || a === b) return true;
  if (!a || !b) return false;
  const first = new Map(Object.entries(a));
  const second = new Map(Object.entries(b));
  if (first.size !== second.size) return false;
  return [...first].every(([name, value]) => second.has(name) && second.get(name) === value);
}

export function deepClone<Value>(value: Value): Value {
  const clone = (part: unknown): unknown => {
    if (Array.isArray(part)) return part.map(clone);
    if (typeof part !== "object" || part === null) return part;
    return Object.fromEntries(Object.entries(part).map(([name, member]) => [name, clone(member)]));
  };
  return clone(value) as Value;
}

/** Form-encoded fields; a list adds its field once per element. */
export function buildQueryString(fields: object): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(fields)) {
    for (const single of Array.isArray(value) ? value : [value]) query.append(name, String(single));
  }
  return query.toString();
}
