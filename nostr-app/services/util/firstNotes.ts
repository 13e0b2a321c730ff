/** Milliseconds. Some feeds are empty, and some lines never bring them. */
const LONGEST_WAIT_MS = 8000;

let firstNotes = Promise.resolve();
let tell = () => {};

/** Called when the page begins with a feed. Until its notes are there, what nobody waits for keeps off the line. */
export function expectFirstNotes(): void {
  firstNotes = new Promise((resolve) => {
    tell = resolve;
    setTimeout(resolve, LONGEST_WAIT_MS);
  });
}

/** Called once the first notes show or can't be had, and when the user goes elsewhere before. */
export const announceFirstNotes = (): void => tell();

/** Waits for the first notes, if the page begins with any. */
export const afterFirstNotes = (): Promise<void> => firstNotes;
