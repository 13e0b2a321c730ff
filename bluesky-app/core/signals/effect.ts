import { Computed, distrustCaches, getGlobalTick, subtle, untrack } from "./cells.ts";
import { logEffectTrigger } from "./triggerLog.ts";

/** So often in a row may an effect run because of its own writes; then it is taken for one that never rests. */
const MAX_OWN_RUNS = 10;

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

function attemptRead(cell: { get(): unknown }): void {
  try {
    untrack(() => cell.get());
  } catch {
    // Whoever reads the cell next is told.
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
  let isDisposed = false;
  let lastRunTick = 0;
  let ownRuns = 0;

  const runCleanUp = () => {
    const previous = cleanUp;
    cleanUp = undefined;
    // The clean-up belongs to the last run: what it reads is no reason to run again.
    if (typeof previous === "function") untrack(() => previous());
  };
  const computed = new Computed(() => {
    didRunNow = true;
    try {
      runCleanUp();
    } finally {
      // Also after a clean-up that threw, or the effect would have read nothing that could ever wake it.
      cleanUp = callback();
    }
    if (isDisposed) runCleanUp();
  });
  computed.__debugName = `effect(${debugName ?? "unknown"})`;

  /**
   * What a run changes after having read it notifies nobody, and a computed cell in between would stay silent
   * from then on. So a run that wrote anything is followed by another look, which ends at once when nothing that
   * was read has changed.
   */
  const followOwnWrites = () => {
    if (ownRuns++ < MAX_OWN_RUNS) {
      schedule.request();
      return;
    }
    ownRuns = 0;
    console.error(`${computed.__debugName} changes what it reads at every run`);
    // Reading them lets the cells in between tell of the next change.
    for (const source of subtle.introspectSources(computed)) attemptRead(source);
  };
  const run = () => {
    const previousTick = lastRunTick;
    const startTick = getGlobalTick();
    didRunNow = false;
    if (ownRuns > 0) distrustCaches();
    try {
      // Read untracked, or an effect that creates this one would depend on it.
      untrack(() => computed.get());
    } catch (error) {
      // Without a new run it is the last run's error, which has been reported.
      if (didRunNow) throw error;
    } finally {
      // Also after a throw: the next change has to be noticed.
      watcher.watch();
      if (getGlobalTick() === startTick) ownRuns = 0;
      else if (!isDisposed) followOwnWrites();
    }
    if (!didRunNow) return;
    if (hasRun && debugName !== undefined) logEffectTrigger(computed, debugName, previousTick, debugDepth);
    lastRunTick = getGlobalTick();
    hasRun = true;
  };
  const schedule = new Schedule(run, runWhenHidden);
  const watcher = new subtle.Watcher(() => schedule.request());
  const dispose = () => {
    isDisposed = true;
    watcher.unwatch(computed);
    schedule.dispose();
    runCleanUp();
  };
  watcher.watch(computed);
  try {
    run();
  } catch (error) {
    // The caller gets no disposer, so nobody else could ever stop this effect.
    dispose();
    throw error;
  }
  return dispose;
}
