import { type Signal, SignalMap, untrack } from "../../core/signals.ts";
import { BoundedMap, isObject } from "../../core/utils.ts";
import type { PagedCollection } from "../../core/wire.ts";

/** Where a collection is kept: a member of its own, or one key of a map. */
export type CollectionStore<ItemKey extends string, Item> =
  | Signal.State<PagedCollection<ItemKey, Item> | null>
  | SignalMap<string, PagedCollection<ItemKey, Item> | null>;

export type Page<ItemKey extends string, Item> = { [K in ItemKey]?: Item[] } & { cursor?: string | null };

export interface WritePageOptions<Item> {
  /** The collection's key, when the store is a map. */
  key?: string;
  /** The cursor that the page was asked for with. */
  requestCursor?: string;
  /** Replaces the collection, whatever it holds by now. */
  overwrite?: boolean;
  /** Of items with the same member only the first is kept, also when one page repeats it. */
  dedupeBy?: keyof Item;
}

/** By the cursor of the page that comes next; a cursor names one place in one list. */
const fruitlessPages = new BoundedMap<string, number>(100);

/** How many pages in a row before this one have brought nothing new, hidden or not. */
export const countFruitlessPages = (cursor: string): number => fruitlessPages.get(cursor) ?? 0;

/** What tells one thing from the next, in whatever list it stands. */
function identify(item: unknown): unknown {
  if (!isObject(item)) return item;
  return (
    item.uri ?? item.did ?? item.id ?? identify(item.post ?? item.item ?? item.actor ?? item.list ?? null)
  );
}

/** Untracked: a loader that an effect calls would otherwise wake that effect with its own write. */
export function readCollection<ItemKey extends string, Item>(
  store: CollectionStore<ItemKey, Item>,
  key = "",
): PagedCollection<ItemKey, Item> | null {
  return untrack(() => (store instanceof SignalMap ? store.get(key) : store.get()));
}

/** The cursor of the next page; empty for the first one. */
export function readCollectionCursor<ItemKey extends string, Item>(
  store: CollectionStore<ItemKey, Item>,
  key?: string,
): string {
  return readCollection(store, key)?.cursor ?? "";
}

/**
 * Adds a page to its collection. A page that no longer fits, because another one or a reload came first,
 * is dropped; the answer tells whether it was written.
 */
export function writePageToCollection<ItemKey extends string, Item>(
  store: CollectionStore<ItemKey, Item>,
  itemsField: ItemKey,
  page: Page<ItemKey, Item>,
  { key, requestCursor = "", overwrite = false, dedupeBy }: WritePageOptions<Item> = {},
): boolean {
  const current = readCollection(store, key);
  const currentCursor = current?.cursor ?? "";
  if (!overwrite && currentCursor !== requestCursor) {
    console.warn("Cursor mismatch, discarding page", itemsField, key, currentCursor, requestCursor);
    return false;
  }
  let items: Item[] = page[itemsField] ?? [];
  const listed: Item[] = current && !overwrite && currentCursor !== "" ? current[itemsField] : [];
  if (page.cursor) {
    const known = new Set(listed.map(identify));
    const hasNews = items.some((item) => !known.has(identify(item)));
    fruitlessPages.set(page.cursor, hasNews ? 0 : countFruitlessPages(requestCursor) + 1);
  }
  if (dedupeBy) {
    const known = new Set(listed.map((item) => item[dedupeBy]));
    // A set grows only by what it doesn't hold yet.
    items = items.filter((item) => known.size < known.add(item[dedupeBy]).size);
  }
  if (listed.length > 0) items = [...listed, ...items];
  // The compiler reads a computed member name as any text.
  const collection = { [itemsField]: items, cursor: page.cursor || null } as PagedCollection<ItemKey, Item>;
  if (store instanceof SignalMap) store.set(key ?? "", collection);
  else store.set(collection);
  return true;
}
