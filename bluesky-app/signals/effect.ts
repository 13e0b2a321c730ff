import { Computed, getGlobalTick, subtle, untrack } from "./cells.ts";
import { logEffectTrigger } from "./triggerLog.ts";

export interface EffectOptions {
  /** Names the effect in the log of what caused its runs; without it there is no such log. */
  debugName?: string;
  debugDepth?: number;
  /** Also runs while the page is hidden, when the platform delivers no animation frames. */
  runWhenHidden?: boolean;
}

/** Requests one run in the next animation frame; with `runWhenHidden`, from a timer while the page is hidden. */
class Schedule {
  #frame: number | null = null;
  #timer: ReturnType<typeof setTimeout> | null = null;
  readonly #run: () => void;
  readonly #runWhenHidden: boolean;
  readonly #onVisibilityChange = () => {
    if (document.hidden && this.#frame !== null) {
      this.cancel();
      this.request();
    }
  };

  constructor(run: () => void, runWhenHidden: boolean) {
    this.#run = run;
    this.#runWhenHidden = runWhenHidden;
    if (runWhenHidden) document.addEventListener("visibilitychange", this.#onVisibilityChange);
  }

  request(): void {
    if (this.#frame !== null || this.#timer !== null) return;
    const run = () => {
      this.#frame = null;
      this.#timer = null;
      this.#run();
    };
    if (this.#runWhenHidden && document.hidden) this.#timer = setTimeout(run, 0);
    else this.#frame = requestAnimationFrame(run);
  }

  cancel(): void {
    if (this.#frame !== null) cancelAnimationFrame(this.#frame);
    if (this.#timer !== null) clearTimeout(this.#timer);
    this.#frame = null;
    this.#timer = null;
  }

  dispose(): void {
    this.cancel();
    if (this.#runWhenHidden) document.removeEventListener("visibilitychange", this.#onVisibilityChange);
  }
}

/**
 * Runs the callback at once, and again in the animation frame after any cell that it read has changed. What
 * the callback returns is called before its next run and at disposal. Returns the disposer.
 */
export function effect(
  callback: () => unknown,
  { debugName, debugDepth, runWhenHidden = false }: EffectOptions = {},
): () => void {
  let cleanUp: unknown;
  let hasRun = false;
  let didRunNow = false;
  let lastRunTick = 0;

  const runCleanUp = () => {
    const previous = cleanUp;
    cleanUp = undefined;
    if (typeof previous === "function") previous();
  };
  const computed = new Computed(
    () => {
      didRunNow = true;
      // The clean-up belongs to the last run: what it reads is no reason to run again.
      untrack(runCleanUp);
      cleanUp = callback();
    },
    { equals: () => false },
  );
  computed.__debugName = `effect(${debugName ?? "unknown"})`;

  const run = () => {
    const previousTick = lastRunTick;
    didRunNow = false;
    try {
      // Read untracked, or an effect that creates this one would depend on it.
      untrack(() => computed.get());
    } finally {
      // Also after a throw: the next change has to be noticed.
      watcher.watch();
    }
    if (!didRunNow) return;
    if (hasRun && debugName !== undefined) logEffectTrigger(computed, debugName, previousTick, debugDepth);
    lastRunTick = getGlobalTick();
    hasRun = true;
  };
  const schedule = new Schedule(run, runWhenHidden);
  const watcher = new subtle.Watcher(() => schedule.request());
  watcher.watch(computed);
  run();

  return () => {
    watcher.unwatch(computed);
    schedule.dispose();
    untrack(runCleanUp);
  };
}
