import { wait } from "./wait.ts";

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
    addEventListener("pageshow", goOn, { once: true });
  });
});

/** From its last moment on, until its user comes back. */
export const isPageLeft = (): boolean => comingBack !== undefined;

/** Waits only on a page that is left: until its user comes back. */
export const waitUntilBack = async (): Promise<void> => comingBack;

/** What Safari cuts off as the next page comes fails up to that long before this one learns that it is left. */
const NOTICE_AFTER_MS = 200;
/** No next page takes longer to answer. A browser that can read nothing even then has another fault. */
const LONGEST_WAY_MS = 60_000;

/**
 * From the moment when somebody follows a link until the next page answers, which takes seconds on a slow line, Safari lets
 * a page read nothing, not even this. Without a network it can be read.
 */
const canRead = () =>
  new Blob(["-"]).text().then(
    () => true,
    () => false,
  );

/**
 * Safari cuts off what is on its way when a page is left. Called before, this gives what tells after a failure whether
 * it may be due to that; by then the user is back, or has stayed after all.
 */
export function watchLeaving(): () => Promise<boolean> {
  const before = timesLeft;
  return async () => {
    const failedAtMs = performance.now();
    let wasCutOff = false;
    for (let isOver = false; !isOver && timesLeft === before; ) {
      isOver = await canRead();
      wasCutOff ||= !isOver;
      if (performance.now() - failedAtMs > LONGEST_WAY_MS) return false;
      await wait(NOTICE_AFTER_MS);
    }
    await comingBack;
    return wasCutOff || timesLeft !== before;
  };
}

/** What is cut off fails so, a request or the reading of a file; for a style sheet the bundler speaks. */
const mayBeCutOff = (error: unknown) =>
  error instanceof TypeError ||
  (error instanceof DOMException && error.name === "NotReadableError") ||
  String(error).includes("Unable to preload CSS");

/**
 * Asks again on a page that is back when Safari has cut off the answer. What may not be sent twice fails then, and not before:
 * whoever asks whether it has arrived gets an answer only on a page that is back.
 */
export async function askUntilBack<Answer>(ask: () => Promise<Answer>, isRepeatable = true): Promise<Answer> {
  for (;;) {
    const wasPageLeft = watchLeaving();
    try {
      return await ask();
    } catch (error) {
      if (!mayBeCutOff(error) || !(await wasPageLeft()) || !isRepeatable) throw error;
    }
  }
}
