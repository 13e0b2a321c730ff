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

/** What Safari cuts off fails up to that long before the page learns that it is left. */
const NOTICE_AFTER_MS = 200;

/**
 * Safari cuts off what is on its way when a page is left. Called before, this gives what tells after a failure whether
 * it may be due to that; by then the user is back.
 */
export function watchLeaving(): () => Promise<boolean> {
  const before = timesLeft;
  return async () => {
    if (timesLeft === before) await new Promise((resolve) => setTimeout(resolve, NOTICE_AFTER_MS));
    await comingBack;
    return timesLeft !== before;
  };
}
