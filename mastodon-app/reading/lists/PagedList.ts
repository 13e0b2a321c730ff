import { isMissing } from "../../core/api/isMissing.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { LatestRun } from "../../core/util/latestRun.ts";

export interface FetchedPage<Entry> {
  /** There was nothing left; `value` doesn't count. */
  done?: boolean;
  value?: readonly Entry[];
  /** The server has named no page behind it. Short pages tell nothing: servers leave out what the user may not see. */
  isLast?: boolean;
  /** Nothing was found so far, though the search for it can go on. */
  isUnfinished?: boolean;
}

export interface PagedListState<Entry> {
  phase: "start" | "loading" | "default" | "error";
  /** Why the last load has failed */
  error?: unknown;
  entries: readonly Entry[];
  hasMore: boolean;
  /** Page after page held nothing: the next ones come only when somebody asks for them. */
  isPaused?: boolean;
  /** It could not be loaded anew: newer entries may be missing. */
  isOutdated?: boolean;
}

interface Source<Entry> {
  /** Gives the next page, or the first again. */
  fetchItems: (isFirst: boolean) => Promise<FetchedPage<Entry> | undefined>;
  /** Drops, sorts and groups what a page brought. `shown` is what it comes behind. */
  arrange?: (page: readonly Entry[], shown: readonly Entry[]) => readonly Entry[];
}

interface Shown<Entry> extends Pick<PagedListState<Entry>, "entries" | "hasMore" | "isPaused"> {
  /** The rest of a page that was too long, which comes next */
  next?: Shown<Entry>;
}

/** How many pages in a row may hold nothing that the user wants to see, or nothing new, before the list waits to be asked */
const MAX_EMPTY_PAGES = 10;
/** Servers are asked for less. More can't be drawn in one go. */
const LONGEST_PAGE = 200;

function cut<Entry>(page: Shown<Entry>): Shown<Entry> {
  const { entries } = page;
  if (entries.length <= LONGEST_PAGE) return page;
  const next = { ...page, entries: entries.slice(LONGEST_PAGE) };
  return { entries: entries.slice(0, LONGEST_PAGE), hasMore: true, next };
}

const getKey = (entry: unknown) => (isRecord(entry) ? (entry.groupKey ?? entry.id ?? entry) : entry);

/** A list that comes in pages. The newest load counts, and a failed one can be repeated as it was. */
export class PagedList<Entry> {
  state: PagedListState<Entry>;
  source: Source<Entry>;
  readonly #runs = new LatestRun();
  readonly #listeners = new Set<() => void>();
  /** Whether the last load was to replace what is shown */
  isReload = true;
  /** A further page that isn't in the list yet. When the reload that overtook it fails, it comes next. */
  #arriving: Promise<Shown<Entry>> | undefined;
  /** The page that was shown last */
  #last: Shown<Entry> | undefined;
  #known = new Set<unknown>();
  /** How many pages in a row have held nothing new: some servers begin again behind their last one. */
  #repeats = 0;

  constructor(source: Source<Entry>, kept?: PagedListState<Entry>) {
    this.source = source;
    this.state = kept ?? { phase: "start", entries: [], hasMore: false };
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly getState = (): PagedListState<Entry> => this.state;

  /** Resolves to whether the list has changed. */
  async load(isFirst = false): Promise<boolean> {
    if (!isFirst && this.state.phase === "loading") return false;
    this.isReload = isFirst;
    this.#set({ phase: "loading" });
    try {
      const page = await this.#runs.run((isNewest) =>
        isFirst ? this.#fetchShown(true, isNewest) : this.#fetchMore(isNewest),
      );
      if (!page) return false;
      this.#arriving = undefined;
      this.#last = page;
      const entries = isFirst ? page.entries : [...this.state.entries, ...page.entries];
      const isOutdated = !isFirst && this.state.isOutdated;
      const isPaused = this.#isRepeating(page.entries, isFirst) || page.isPaused;
      this.#set({ phase: "default", entries, hasMore: page.hasMore, isPaused, isOutdated });
      return true;
    } catch (error) {
      // What a server lacks is no fault of the client's.
      if (!isMissing(error)) console.error(error);
      this.#set({ phase: "error", error, isOutdated: isFirst || this.state.isOutdated });
      return false;
    }
  }

  #isRepeating(page: readonly Entry[], isFirst: boolean): boolean {
    if (isFirst) this.#known = new Set();
    const before = this.#known.size;
    for (const entry of page) this.#known.add(getKey(entry));
    this.#repeats = this.#known.size > before ? 0 : this.#repeats + 1;
    return this.#repeats >= MAX_EMPTY_PAGES;
  }

  /** Repeats the load that has failed. */
  retry(): Promise<boolean> {
    return this.load(this.isReload);
  }

  clear(): void {
    this.#arriving = undefined;
    this.#last = undefined;
    this.#set({ entries: [], hasMore: false });
  }

  async #fetchMore(isNewest: () => boolean): Promise<Shown<Entry>> {
    const arriving = this.#arriving ?? this.#fetchShown(false, isNewest);
    this.#arriving = arriving;
    try {
      return await arriving;
    } catch (error) {
      if (this.#arriving === arriving) this.#arriving = undefined;
      throw error;
    }
  }

  /** Filters can leave nothing of a page; the list goes on behind it. */
  async #fetchShown(isFirst: boolean, isNewest: () => boolean): Promise<Shown<Entry>> {
    if (!isFirst && this.#last?.next) return cut(this.#last.next);
    const end = () => ({ entries: [], hasMore: !isNewest() });
    // The next page belongs to the load that has overtaken this one.
    for (let pages = 0; pages < MAX_EMPTY_PAGES && isNewest(); pages++) {
      const page = await this.source.fetchItems(isFirst && pages === 0);
      if (page?.done) return end();
      if (!Array.isArray(page?.value)) throw new TypeError("The page holds no list");
      if (page.isUnfinished) break;
      if (page.value.length === 0) return end();
      const entries = this.source.arrange?.(page.value, isFirst ? [] : this.state.entries) ?? page.value;
      if (entries.length > 0) return cut({ entries, hasMore: !page.isLast });
    }
    return { entries: [], hasMore: true, isPaused: isNewest() };
  }

  #set(changes: Partial<PagedListState<Entry>>): void {
    this.state = { ...this.state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}
