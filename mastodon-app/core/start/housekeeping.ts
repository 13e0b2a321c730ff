import { getGlyphLoader } from "../kit/icons/glyph.ts";
import { ICONS } from "../kit/icons/ICONS.ts";
import { store } from "../storage/store.ts";
import { afterFirstPosts } from "../util/firstPosts.ts";
import { wait } from "../util/wait.ts";
import { applyAppearance } from "./appearance.ts";
import { watchIdle } from "./idle.ts";
import { receiveSharedContent } from "./receiveSharedContent.ts";
import { reflectSettings } from "./reflectSettings.ts";
import { keepStatusBarColor } from "./repaintStatusBar.ts";
import { startSweeps } from "./sweepStatuses.ts";
import { startCacheTrims } from "./trimCaches.ts";

const ICON_DELAY_MS = 5000;
/** An earlier version of the client has left it behind. */
const OLD_KEY = "settings-groupedNotificationsAlpha";

export interface HousekeepingDeps {
  /** Opens the composer in the page, unless one is open. */
  showCompose(request: true): void;
}

/**
 * What goes on beside the screens for as long as the page is open. Called while the main module loads, before the
 * first drawing.
 */
export function startHousekeeping({ showCompose }: HousekeepingDeps): void {
  applyAppearance();
  reflectSettings();
  watchIdle();
  receiveSharedContent(showCompose);
  keepStatusBarColor();
  startSweeps();
  startCacheTrims();
  void fetchIcons();
  setTimeout(() => store.local.del(OLD_KEY), ICON_DELAY_MS);
}

/** Icons that are drawn later then appear at once. */
async function fetchIcons(): Promise<void> {
  await wait(ICON_DELAY_MS);
  await afterFirstPosts();
  for (const entry of Object.values(ICONS)) {
    setTimeout(() => void getGlyphLoader(entry)().catch(() => {}), 1);
  }
}
