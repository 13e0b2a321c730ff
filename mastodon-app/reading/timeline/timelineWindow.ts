/*
 * Holds a stretch of a timeline that can be loaded from its newest page, downwards and upwards,
 * and tells its listeners about changes. A load fetches pages until one leaves something to show
 * once repeated and filtered posts are out, joins it to the entries and cuts the far end. Two ids
 * serve as cursors: they follow the posts as the server sent them, and move back to the outermost
 * remaining entry when an end is cut. A load that fails keeps entries and cursors as they were.
 */
import type { mastodon } from "masto";
import { type FilterPlace, filterStatuses } from "../../core/content/filters.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { takeUnseen } from "../../core/util/takeUnseen.ts";
import { dedupeBoosts } from "./dedupeBoosts.ts";
import { groupContext, isGroup, type TimelineEntry } from "./grouping.ts";

/** Which way a load goes: to the newest page, to older posts, or to newer ones */
export type WindowMode = "start" | "next" | "prev";

export interface WindowPage {
  /** In the order in which they are shown */
  value?: readonly StoredStatus[];
  /** As the server sent them, newest first */
  originalValue?: readonly StoredStatus[];
  done?: boolean;
}

export interface WindowPlace {
  entries: readonly TimelineEntry[];
  /** Newer pages are asked for above this post, older ones below the other. */
  minID: string | undefined;
  maxID: string | undefined;
  showNewer: boolean;
  showOlder: boolean;
}

/**
 * The mode outlives its load, so that a retry knows which way to go.
 */
export interface WindowState extends WindowPlace {
  phase: "start" | "loading" | "default" | "error";
  mode: WindowMode;
}

export interface WindowSource {
  fetchItems: (place?: { maxId?: string; minId?: string }) => Promise<WindowPage | undefined>;
  instance: string;
  filterContext?: FilterPlace;
  dedupeBoosts?: boolean;
}

const WINDOW_SIZE = 50;
const FULL_PAGE = 20;
/** How many pages in a row may hold nothing that the user wants to see */
const MAX_EMPTY_PAGES = 10;

const EMPTY_WINDOW: WindowPlace = {
  entries: [],
  minID: undefined,
  maxID: undefined,
  showNewer: false,
  showOlder: true,
};

const listMembers = (entry: TimelineEntry): readonly StoredStatus[] =>
  isGroup(entry) ? entry.items : [entry];

/** A group stands where its newest post would. */
export function getPlaceID(entry: TimelineEntry | undefined): string | undefined {
  // Copied first, as sort works in place and would reorder the items of the group itself.
  const members = entry ? [...listMembers(entry)] : [];
  return members.sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))[0]?.id;
}

/** A part of a timeline that grows at one end and gives up its other: it never holds more than fifty entries. */
export class TimelineWindow {
  state: WindowState;
  readonly #source: WindowSource;
  readonly #listeners = new Set<() => void>();
  readonly #runs = new LatestRun();

  constructor(source: WindowSource, kept: WindowPlace = EMPTY_WINDOW) {
    this.#source = source;
    // Kept entries can be shown without a load; an empty window begins in phase "start".
    this.state = { ...kept, phase: kept.entries.length > 0 ? "default" : "start", mode: "start" };
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly getState = (): WindowState => this.state;

  showNewer(isThere: boolean): void {
    if (this.state.showNewer !== isThere) this.#set({ showNewer: isThere });
  }

  async load(mode: WindowMode): Promise<void> {
    this.#set({ phase: "loading", mode });
    try {
      // Without a place nothing is set, which leaves entries and phase to the load that came
      // later.
      const place = await this.#runs.run(() => this.#fetch(mode));
      if (place) this.#set({ ...place, phase: "default" });
    } catch (error) {
      console.error(error);
      this.#set({ phase: "error" });
    }
  }

  /** Repeats the load that has failed. */
  retry(): Promise<void> {
    return this.load(this.state.mode);
  }

  /** Filters can leave nothing of a page; the timeline goes on behind it. */
  async #fetch(mode: WindowMode): Promise<WindowPlace> {
    // These copies move from page to page and reach the state at the end, so a request that fails
    // halfway loses nothing.
    let { minID, maxID } = this.state;
    for (let count = 0; count < MAX_EMPTY_PAGES; count++) {
      // A start asks without a cursor just once; if the filters empty that page, it goes on below
      // it as "next" does.
      const isStart = mode === "start" && count === 0;
      const place = isStart ? undefined : mode === "prev" ? { minId: minID } : { maxId: maxID };
      const page = await this.#source.fetchItems(place);
      if (!page?.value && !page?.done) throw new TypeError("The page holds no list");
      const { value = [], originalValue = value, done = false } = page;
      // Taken from the unfiltered list: a page whose 20 posts are all hidden still moves the
      // cursor past them.
      const [first, last] = [originalValue[0], originalValue.at(-1)];
      if (!first || !last) return this.#end(mode);
      if (isStart) minID = first.id;
      if (mode === "prev") minID = first.id;
      else maxID = last.id;
      const entries = this.#arrange(value, mode);
      if (entries.length > 0) {
        // Upwards, the length decides instead of done: after 20 posts more may follow, after 19
        // the top counts as reached.
        const hasMore = mode === "prev" ? originalValue.length >= FULL_PAGE : !done;
        return this.#join(mode, entries, { minID, maxID }, hasMore);
      }
    }
    // Whoever asks once more goes on behind them.
    return mode === "start" ? this.#end(mode) : { ...this.state, minID, maxID };
  }

  #end(mode: WindowMode): WindowPlace {
    const { entries, minID, maxID, showNewer, showOlder } = this.state;
    const place = { entries, minID, maxID, showNewer, showOlder };
    if (mode === "prev") return { ...place, showNewer: false };
    return mode === "next" ? { ...place, showOlder: false } : place;
  }

  #arrange(posts: readonly StoredStatus[], mode: WindowMode): readonly TimelineEntry[] {
    const { instance, filterContext, dedupeBoosts: isDeduping } = this.#source;
    // Members of groups count too, so a post inside a group isn't shown again by itself. A start
    // replaces the entries and so compares with none.
    const held = new Set(mode === "start" ? [] : this.state.entries.flatMap(listMembers).map(({ id }) => id));
    const fresh = takeUnseen(posts, held) as mastodon.v1.Status[];
    const shown = filterStatuses(isDeduping ? dedupeBoosts(fresh, instance) : fresh, filterContext);
    return groupContext(shown as readonly StoredStatus[], instance);
  }

  #join(
    mode: WindowMode,
    page: readonly TimelineEntry[],
    { minID, maxID }: Pick<WindowPlace, "minID" | "maxID">,
    hasMore: boolean,
  ): WindowPlace {
    const { entries: before, showOlder } = this.state;
    if (mode === "start") return { entries: page, minID, maxID, showNewer: false, showOlder: hasMore };
    if (mode === "next") {
      const all = [...before, ...page];
      const entries = all.slice(-WINDOW_SIZE);
      // With 40 entries and a page of 20, the ten newest go. minID then moves to the first entry
      // that remains, so that going up fetches the dropped ones again.
      const isCut = entries.length < all.length;
      return {
        entries,
        minID: isCut ? getPlaceID(entries[0]) : this.state.minID,
        maxID,
        showNewer: true,
        showOlder: hasMore,
      };
    }
    const all = [...page, ...before];
    const entries = all.slice(0, WINDOW_SIZE);
    // Here the oldest go: maxID moves up to the last entry that remains, and showOlder turns on,
    // since what was dropped can be fetched again.
    const isCut = entries.length < all.length;
    return {
      entries,
      minID,
      maxID: isCut ? getPlaceID(entries.at(-1)) : this.state.maxID,
      showNewer: hasMore,
      showOlder: isCut || showOlder,
    };
  }

  #set(changes: Partial<WindowState>): void {
    // A new object each time, so that a listener who compares states by identity sees the change.
    this.state = { ...this.state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}
