import { hasSafariEngine } from "./browser.ts";

/** Whoever leaves a page may come back to it, so browsers keep it for a while, frozen. */
let comingBack: Promise<void> | undefined;
let timesLeft = 0;

globalThis.window?.addEventListener("pagehide", () => {
  timesLeft += 1;
  comingBack ??= new Promise((resolve) => {
    const goOn = () => {
      comingBack = undefined;
      resolve();
    };
    window.addEventListener("pageshow", goOn, { once: true });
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
 * a page read nothing, not even this.
 */
const canRead = (): Promise<boolean> =>
  new Blob(["-"]).text().then(
    () => true,
    () => false,
  );

/** Called before a step, this gives what tells after its failure whether that may be due to leaving. By then the user is back. */
function watchLeaving(): () => Promise<boolean> {
  const before = timesLeft;
  return async () => {
    const failedAtMs = performance.now();
    let wasCutOff = false;
    // Elsewhere the page learns of it first.
    for (let isOver = !hasSafariEngine(); !isOver && timesLeft === before; ) {
      isOver = await canRead();
      wasCutOff ||= !isOver;
      if (performance.now() - failedAtMs > LONGEST_WAY_MS) return false;
      await new Promise((resolve) => setTimeout(resolve, NOTICE_AFTER_MS));
    }
    await comingBack;
    return wasCutOff || timesLeft !== before;
  };
}

/**
 * The result of a step. Safari cuts off what is on its way when a page is left: then it is done again once the user is back,
 * or has stayed after all. `isOver` tells after a failure that nothing is to be done again.
 */
export async function goOnAfterLeaving<T>(step: () => Promise<T>, isOver = () => false): Promise<T> {
  for (;;) {
    const isDueToLeaving = watchLeaving();
    try {
      return await step();
    } catch (error) {
      if (isOver() || !(await isDueToLeaving()) || isOver()) throw error;
    }
  }
}
