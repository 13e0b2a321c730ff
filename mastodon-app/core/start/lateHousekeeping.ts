import { store } from "../storage/store.ts";
import { wait } from "../util/wait.ts";
import { keepStatusBarColor } from "./repaintStatusBar.ts";
import { startSweeps } from "./sweepStatuses.ts";
import { startCacheTrims } from "./trimCaches.ts";

const DELAY_MS = 5000;
/** An earlier version of the client has left it behind. */
const OLD_KEY = "settings-groupedNotificationsAlpha";

/** What can begin once the first posts are there. */
export function startLateHousekeeping(): void {
  keepStatusBarColor();
  startSweeps();
  startCacheTrims();
  void tidyUp();
}

async function tidyUp(): Promise<void> {
  await wait(DELAY_MS);
  store.local.del(OLD_KEY);
}
