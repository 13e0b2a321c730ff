import { hasSafariEngine } from "../device.ts";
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

/** What Safari cuts off as the next page comes fails up to that long before this one learns that it is left. */
const NOTICE_AFTER_MS = 200;
/** No next page takes longer to answer. A browser that can read nothing even then has another fault. */
const LONGEST_WAY_MS = 60_000;

/**
 * From the moment when somebody follows a link until the next page answers, which takes seconds on a slow line, Safari lets
 * a page load nothing, not even this.
 */
const canLoad = (): Promise<boolean> =>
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
      isOver = !hasSafariEngine() || (await canLoad());
      wasCutOff ||= !isOver;
      if (performance.now() - failedAtMs > LONGEST_WAY_MS) return false;
      await wait(NOTICE_AFTER_MS);
    }
    await comingBack;
    return wasCutOff || timesLeft !== before;
  };
}

/** Loads code, or a file of this device, again after Back when Safari has cut it off. */
export async function loadUntilBack<Loaded>(load: () => Promise<Loaded>): Promise<Loaded> {
  for (;;) {
    const wasPageLeft = watchLeaving();
    try {
      return await load();
    } catch (error) {
      if (!(await wasPageLeft())) throw error;
    }
  }
}
