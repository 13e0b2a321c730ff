/*
 * Mutes and blocks accounts for both the post and the account handlers, so that texts and
 * questions are the same wherever the action starts. Both functions hand their mutation to
 * runWrite, which shows the toast and turns a failure into false.
 */
import { hapticsImpactMedium } from "../core/utils.ts";
import type { Profile } from "../core/wire.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import { confirmModal } from "../ui/modals/confirmModal.ts";
import { runWrite } from "./writeAction.ts";

/** The answer says whether it was written. */
export function muteAccount({ mutations }: DataLayer, profile: Profile, doMute: boolean): Promise<boolean> {
  // The mutation is picked inside the callback, so that even an error thrown at once ends up in
  // runWrite's catch.
  return runWrite(() => (doMute ? mutations.muteProfile(profile) : mutations.unmuteProfile(profile)), {
    success: doMute ? "Account muted" : "Account unmuted",
    failure: doMute ? "Failed to mute account" : "Failed to unmute account",
  });
}

/** Asks before it blocks. The answer says whether it was written. */
export async function blockAccount(
  { mutations }: DataLayer,
  profile: Profile,
  doBlock: boolean,
  { isFelt = false }: { isFelt?: boolean } = {},
): Promise<boolean> {
  if (doBlock) {
    // A declined question gives false like a failed write, but without a toast. Unblocking skips
    // this part and writes straight away.
    if (!(await confirmBlock())) return false;
    // Comes after the yes, so that a declined block is not felt.
    if (isFelt) hapticsImpactMedium();
  }
  return runWrite(() => (doBlock ? mutations.blockProfile(profile) : mutations.unblockProfile(profile)), {
    success: doBlock ? "Account blocked" : "Account unblocked",
    failure: doBlock ? "Failed to block account" : "Failed to unblock account",
  });
}

function confirmBlock(): Promise<boolean> {
  return confirmModal(
    "Blocked accounts cannot reply in your threads, mention you, or otherwise interact with you.",
    { title: "Block Account?", confirmButtonText: "Block", confirmButtonStyle: "danger" },
  );
}
