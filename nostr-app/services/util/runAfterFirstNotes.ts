import { afterFirstNotes } from "./firstNotes.ts";
import { runWhenIdle } from "./runWhenIdle.ts";

/** For what nobody waits for. It may be called while modules load, when nobody knows yet whether the page begins with notes. */
export const runAfterFirstNotes = (task: () => void): void =>
  runWhenIdle(() => void afterFirstNotes().then(() => runWhenIdle(task)));
