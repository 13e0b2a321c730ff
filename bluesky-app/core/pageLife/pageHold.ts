const questions = new Set<() => boolean>();
let isAskingWanted = true;

/** For as long as `wouldLoseWork` says so the browser asks before the page is left. Gives what takes the question back. */
export function askBeforeLeaving(wouldLoseWork: () => boolean): () => void {
  questions.add(wouldLoseWork);
  return () => void questions.delete(wouldLoseWork);
}

/** Whether the browser would ask now, as over a post that is being written. */
export const isPageHeld = (): boolean =>
  isAskingWanted && [...questions].some((wouldLoseWork) => wouldLoseWork());

globalThis.window?.addEventListener("beforeunload", (event) => {
  if (isPageHeld()) event.preventDefault();
});

/** For a page of which all that is unsent comes back: the browser doesn't ask when it is left next. */
export function skipQuestion(): void {
  isAskingWanted = false;
}
// "Back" can bring this very page again.
globalThis.window?.addEventListener("pageshow", ({ persisted }) => {
  isAskingWanted ||= persisted;
});
