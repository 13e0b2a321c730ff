/** Whoever aims at a button sees only after a while that another one has come under the finger. */
const NOTICE_MS = 500;

const movedAtMs = new WeakMap<Element, number>();

/** Entries of this list have joined above others that somebody sees. */
export function markListMoved(list: Element): void {
  movedAtMs.set(list, performance.now());
}

/** A press on this control may have been meant for another entry of its list. What other lists do is no matter. */
export function hasListJustMoved(control: Element): boolean {
  for (let around: Element | null = control; around; around = around.parentElement) {
    const at = movedAtMs.get(around);
    if (at !== undefined && performance.now() - at < NOTICE_MS) return true;
  }
  return false;
}
