/** Whoever aims at a button sees only after a while that another one has come under the finger. */
const NOTICE_MS = 500;

let movedAtMs = Number.NEGATIVE_INFINITY;

/** Entries have joined above others that somebody sees. */
export function markListMoved(): void {
  movedAtMs = performance.now();
}

/** A press may have been meant for another entry. */
export const hasListJustMoved = (): boolean => performance.now() - movedAtMs < NOTICE_MS;
