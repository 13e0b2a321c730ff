import { runWhenIdle } from "./runWhenIdle.ts";

/** Milliseconds. Some feeds are empty, and some lines never bring them. */
const LONGEST_WAIT_MS = 8000;
/**
 * Once the first notes are drawn the names of their authors are asked for within this time. Relays answer one question
 * after the other, and on a slow line long answers would keep the names away for seconds.
 */
const NAMES_ASKED_AFTER_MS = 300;

export const untilNamesAsked = (): Promise<void> =>
  new Promise((resolve) => runWhenIdle(() => setTimeout(resolve, NAMES_ASKED_AFTER_MS)));

let firstNotes = Promise.resolve();
let firstNames = firstNotes;
let tell = () => {};

/** Called when the page begins with a feed. Until its notes are there, what nobody waits for keeps off the line. */
export function expectFirstNotes(): void {
  firstNotes = new Promise((resolve) => {
    tell = resolve;
    setTimeout(resolve, LONGEST_WAIT_MS);
  });
  firstNames = firstNotes.then(untilNamesAsked);
}

/** Called once the first notes show or can't be had, and when the user goes elsewhere before. */
export const announceFirstNotes = (): void => tell();

/** Waits for the first notes, if the page begins with any. */
export const afterFirstNotes = (): Promise<void> => firstNotes;

/** The same for questions with long answers. */
export const afterFirstNames = (): Promise<void> => firstNames;
