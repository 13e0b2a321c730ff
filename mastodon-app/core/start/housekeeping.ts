import { afterFirstPosts } from "../util/firstPosts.ts";
import { applyAppearance } from "./appearance.ts";
import { watchIdle } from "./idle.ts";
import { leaveFormerAccount } from "./leaveFormerAccount.ts";
import { lendAccount } from "./lendAccount.ts";
import { receiveSharedContent } from "./receiveSharedContent.ts";
import { reflectSettings } from "./reflectSettings.ts";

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
  lendAccount();
  leaveFormerAccount();
  receiveSharedContent(showCompose);
  void afterFirstPosts()
    .then(() => import("./lateHousekeeping.ts"))
    .then(({ startLateHousekeeping }) => startLateHousekeeping())
    .catch((error: unknown) => console.error("[main]", error));
}
