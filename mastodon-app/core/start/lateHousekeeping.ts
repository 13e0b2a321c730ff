import { hasAccountInInstance } from "../storage/accounts.ts";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";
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
  forgetStrangers();
  void tidyUp();
}

/** An earlier version kept what any server said of itself. One answer could take all the room that signing in needs. */
function forgetStrangers(): void {
  const servers = Object.entries(store.local.getJSON("instances", isRecord) ?? {});
  const signingIn = store.session.get("instanceURL");
  const own = servers.filter(([domain]) => domain === signingIn || hasAccountInInstance(domain));
  if (own.length < servers.length) store.local.setJSON("instances", Object.fromEntries(own));
}

async function tidyUp(): Promise<void> {
  await wait(DELAY_MS);
  store.local.del(OLD_KEY);
}
