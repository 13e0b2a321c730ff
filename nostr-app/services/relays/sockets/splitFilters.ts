import type { Filter } from "nostr-tools/filter";

/** Relays take messages of up to 128 KB, and a public key needs 67 bytes. */
const MAX_VALUES = 1000;

function splitFilter(filter: Filter): Filter[] {
  for (const [name, values] of Object.entries(filter)) {
    if (!Array.isArray(values) || values.length <= MAX_VALUES) continue;
    const parts: Filter[] = [];
    for (let start = 0; start < values.length; start += MAX_VALUES) {
      parts.push({ ...filter, [name]: values.slice(start, start + MAX_VALUES) });
    }
    return parts.flatMap(splitFilter);
  }
  return [filter];
}

/** The same question in as many as relays can take: who follows thousands asks for notes of all of them. */
export function splitFilters(filters: Filter[]): Filter[][] {
  const parts = filters.flatMap(splitFilter);
  return parts.length > filters.length ? parts.map((part) => [part]) : [filters];
}
