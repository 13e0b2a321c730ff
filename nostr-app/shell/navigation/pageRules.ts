/**
 * The rules by which pages open and close and the browser's history follows, without components or a window: each takes
 * what is on view and gives what is on view next, with what is to be written to the history.
 */

/** What a history entry says of itself. */
export interface EntryState {
  /** The page's place in the stack, -1 where no page lies above the primary ones. */
  index: number;
  url: string;
  /** Counts the entries from the start of the client, so that each step tells its direction. */
  position: number;
  /** The first entry of all: going back from here leaves the client. */
  isStart?: boolean;
  /** The entry before shows no page either. */
  isOverHome?: boolean;
}

export interface StackItem<Page> {
  index: number;
  /** With query and fragment. */
  url: string;
  /** None while the page lies too deep to be kept. */
  page: Page | undefined;
}

export interface PagesOnView<Page> {
  /** The newest last; only that one shows. */
  stack: readonly StackItem<Page>[];
  entry: EntryState;
  /** The position that a closing page leads back to, until the browser is there. */
  closingTo?: number | undefined;
  /** So many more pages are to close then, as a negative number. */
  closingMore?: number | undefined;
}

export type HistoryCommand =
  { type: "push" | "replace"; state: EntryState; url: string } | { type: "go"; delta: number };

export interface Step<Page> {
  view: PagesOnView<Page>;
  commands: HistoryCommand[];
}

/** Makes the page of an address; none when no route leads there. */
export type CreatePage<Page> = (url: string, index: number) => Page | undefined;

const HOME = { index: -1, url: "/" };
const HOME_ADDRESS = "/";

/** What another version of the client, or nobody, has written there is none. */
function readEntryState(state: unknown): EntryState | undefined {
  if (typeof state !== "object" || state === null) return undefined;
  const { index, url, position, isStart, isOverHome }: Partial<Record<keyof EntryState, unknown>> = state;
  if (typeof index !== "number" || typeof url !== "string" || typeof position !== "number") return undefined;
  return { index, url, position, isStart: isStart === true, isOverHome: isOverHome === true };
}

export function isCurrentPage(stack: readonly StackItem<unknown>[], url: string): boolean {
  return stack.at(-1)?.url === url;
}

export function createPageRules<Page>(createPage: CreatePage<Page>, maxStackSize = 5) {
  type View = PagesOnView<Page>;

  const stay = (view: View): Step<Page> => ({ view, commands: [] });

  /** Only the newest pages stay as they are; those below are made anew when they come to the top. */
  const keepNewest = (stack: readonly StackItem<Page>[]) =>
    stack.map((item, place) =>
      item.page && place < stack.length - maxStackSize ? { ...item, page: undefined } : item,
    );

  function pushNewPageToStack(stack: View["stack"], url: string, index = (stack.at(-1)?.index ?? -1) + 1) {
    const page = createPage(url, index);
    if (!page) return { newStack: stack, newItem: undefined };
    const newItem = { index, url, page };
    return { newStack: keepNewest([...stack, newItem]), newItem };
  }

  /** The pages up to that of the entry, which lies on top: the one that is there, or made anew. */
  function findStack(stack: View["stack"], { index, url }: EntryState): View["stack"] {
    if (index < 0) return [];
    const below = stack.filter((item) => item.index < index);
    const kept = stack.find((item) => item.index === index && item.url === url && item.page);
    if (kept) return [...below, kept];
    const { newStack, newItem } = pushNewPageToStack(below, url, index);
    return newItem ? newStack : [];
  }

  /** Closes all pages. The entry now shows none. */
  function closeAll({ stack, entry }: View): Step<Page> {
    if (stack.length === 0) return stay({ stack, entry });
    const state = { ...entry, ...HOME };
    return {
      view: { stack: [], entry: state },
      commands: [{ type: "replace", state, url: HOME_ADDRESS }],
    };
  }

  /** Closes as many pages as `count` says, which is negative, and nothing that lies open above them. */
  function pop(view: View, count = -1): Step<Page> {
    // Two steps at once can become one: some browsers drop the first.
    if (view.closingTo !== undefined) {
      return stay({ ...view, closingMore: (view.closingMore ?? 0) + count });
    }
    // After a reload only the history still knows the pages below.
    const openCount = (view.stack.at(-1)?.index ?? -1) + 1;
    if (openCount <= -count) return closeAll(view);
    const closingTo = view.entry.position + count;
    return { view: { ...view, closingTo }, commands: [{ type: "go", delta: count }] };
  }

  return {
    /** `state` is what the history entry at the start says, `isFresh` whether the client was not only reloaded. */
    start({ address, state, isFresh }: { address: string; state: unknown; isFresh: boolean }): Step<Page> {
      const known = readEntryState(state);
      const { newStack, newItem } = pushNewPageToStack([], address, Math.max(known?.index ?? 0, 0));
      const place = newItem ? { index: newItem.index, url: address } : HOME;
      const position = known?.position ?? 0;
      const entry: EntryState = { ...known, ...place, position, isStart: isFresh || known?.isStart };
      const commands: HistoryCommand[] = [{ type: "replace", state: entry, url: address }];
      return { view: { stack: newStack, entry }, commands };
    },

    /** Leaves everything as it is when no route leads to the address. */
    push(view: View, url: string, index?: number): Step<Page> {
      const { newStack, newItem } = pushNewPageToStack(view.stack, url, index);
      if (!newItem) return stay(view);
      const isOverHome = view.stack.length === 0;
      // An entry whose page was closed and that lies on another without a page is of no more use.
      const isSpare = isOverHome && view.entry.isOverHome === true;
      const position = view.entry.position + (isSpare ? 0 : 1);
      const entry = { index: newItem.index, url, position, isOverHome };
      return {
        view: { stack: newStack, entry },
        commands: [{ type: isSpare ? "replace" : "push", state: entry, url }],
      };
    },

    pop,

    closeAll,

    /**
     * The browser has gone to another entry. When the user wants that and something lay open above the page, only that
     * closes: `closeOverlay` says so, and the browser is sent back.
     */
    followHistory(
      view: View,
      { state, address }: { state: unknown; address: string },
      closeOverlay: () => boolean,
    ): Step<Page> {
      const entry = readEntryState(state);
      if (!entry) {
        // Somebody has changed the fragment by hand: a new entry for what is on view.
        const added = { ...view.entry, position: view.entry.position + 1, isStart: false, isOverHome: false };
        return {
          view: { ...view, entry: added },
          commands: [{ type: "replace", state: added, url: address }],
        };
      }
      if (entry.position === view.entry.position) return stay(view);
      if (entry.position !== view.closingTo && closeOverlay()) {
        return { view, commands: [{ type: "go", delta: view.entry.position - entry.position }] };
      }
      const stack = findStack(view.stack, entry);
      const next: View = { stack, entry, closingTo: undefined };
      if (stack.length > 0 && entry.position === view.closingTo && view.closingMore) {
        return pop(next, view.closingMore);
      }
      const isBack = entry.position === view.entry.position - 1 && entry.position !== view.closingTo;
      if (isBack && entry.index === view.entry.index && entry.url === view.entry.url) {
        // The page is the same as before: nobody would see that this press has done anything.
        return { view: next, commands: [{ type: "go", delta: -1 }] };
      }
      if (stack.length > 0 || entry.index < 0) return stay(next);
      // A page that this version of the client no longer has.
      const empty = { ...entry, ...HOME };
      return {
        view: { ...next, entry: empty },
        commands: [{ type: "replace", state: empty, url: HOME_ADDRESS }],
      };
    },

    /** On the first entry Back would leave the client in place of closing what has opened: it gets one more to go back from. */
    guardStart(view: View, address: string): Step<Page> {
      if (!view.entry.isStart) return stay(view);
      const { index, url, position } = view.entry;
      const entry = { index, url, position: position + 1 };
      return { view: { ...view, entry }, commands: [{ type: "push", state: entry, url: address }] };
    },
  };
}
