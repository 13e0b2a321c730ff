/**
 * An answer can take 60 s and wait 10 s more for what its posts embed, and the app view lags a few seconds behind the
 * data server.
 */
const HOLD_MS = 75_000;

interface RecentChange<Apply> {
  key: string;
  untilMs: number;
  apply: Apply;
}

/**
 * What the server has confirmed a moment ago, for answers that were given without knowing of it. A change is a
 * function that leaves a view alone when it shows the change already; one after another they also undo each other.
 */
export class RecentChanges<Apply> {
  #changes: RecentChange<Apply>[] = [];

  add(key: string, apply: Apply): void {
    const nowMs = performance.now();
    const stillHeld = this.#changes.filter(({ untilMs }) => untilMs > nowMs);
    this.#changes = [...stillHeld, { key, untilMs: nowMs + HOLD_MS, apply }];
  }

  /** Oldest first. */
  of(key: string): Apply[] {
    if (this.#changes.length === 0) return [];
    const nowMs = performance.now();
    return this.#changes
      .filter((change) => change.key === key && change.untilMs > nowMs)
      .map(({ apply }) => apply);
  }

  /** Brings up to date what an answer says. `details` are what the changes want to know besides. */
  applyTo<View, Details extends unknown[]>(
    this: RecentChanges<(view: View, ...details: Details) => View>,
    key: string,
    view: View,
    ...details: Details
  ): View {
    return this.of(key).reduce((latest, apply) => apply(latest, ...details), view);
  }
}
