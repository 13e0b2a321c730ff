import { Signal as Kit } from "signal-polyfill";

/** Raised at every real change of any state cell, so that a log can tell which cells caused an effect to run. */
let globalTick = 0;
export const getGlobalTick = (): number => globalTick;

export interface CellOptions<T> {
  equals?: (a: T, b: T) => boolean;
}

export class State<T> extends Kit.State<T> {
  __debugName = "<State>";
  __lastChangedTick = 0;
  readonly #equals: (a: T, b: T) => boolean;

  constructor(value: T, options: CellOptions<T> = {}) {
    super(value, options.equals ? { equals: options.equals } : {});
    this.#equals = options.equals ?? Object.is;
  }

  override set(value: T): void {
    const before = untrack(() => this.get());
    const isChange = !this.#equals(before, value);
    super.set(value);
    if (isChange) this.__lastChangedTick = ++globalTick;
  }
}

export class Computed<T> extends Kit.Computed<T> {
  __debugName = "<Computed>";
  /** Left out of trigger logs; its sources are shown in its place. */
  __quiet = false;

  constructor(compute: () => T, options: CellOptions<T> = {}) {
    super(compute, options.equals ? { equals: options.equals } : {});
  }
}

export type Cell = State<unknown> | Computed<unknown>;

export const subtle = Kit.subtle;

const readAge = new Kit.State(0);

/** Makes every computed cell compare its sources again at its next read, also when nothing has told it of a change. */
export function distrustCaches(): void {
  readAge.set(untrack(() => readAge.get()) + 1);
}

/** Calls `fn` so that nothing which it reads subscribes the caller. */
export function untrack<T>(fn: () => T): T {
  return Kit.subtle.untrack(fn);
}
