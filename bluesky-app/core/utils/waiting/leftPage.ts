import { wait } from "./waiting.ts";

/** Whoever leaves a page may come back to it, so browsers keep it for a while, frozen. */
let comingBack: Promise<void> | undefined;
let timesLeft = 0;

globalThis.window?.addEventListener("pagehide", () => {
  timesLeft++;
  comingBack ??= new Promise((resolve) => {
    const goOn = () => {
      comingBack = undefined;
      resolve();
    };
    window.addEventListener("pageshow", goOn, { once: true });
  });
});

/** Waits only on a page that is left: until its user comes back. */
export const waitUntilBack = async (): Promise<void> => comingBack;

/** Safari's requests fail up to that long before the page learns that it is left. */
const NOTICE_AFTER_MS = 200;

/** What Safari has cut off since the page was left is asked for again when its user comes back. */
export async function askAcrossLeaving<Answer>(
  ask: () => Promise<Answer>,
  mayBeCutOff: (error: unknown) => boolean,
): Promise<Answer> {
  for (;;) {
    const before = timesLeft;
    try {
      return await ask();
    } catch (error) {
      if (!mayBeCutOff(error)) throw error;
      if (timesLeft === before) await wait(NOTICE_AFTER_MS);
      if (timesLeft === before) throw error;
      await comingBack;
    }
  }
}
