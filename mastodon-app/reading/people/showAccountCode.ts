/*
 * Fills the shared state of the code modal from an account. The code holds the profile's address,
 * the caption its handle in readable Unicode, and the scanner is opened only by a click there.
 */
import type { mastodon } from "masto";
import { states } from "../../core/state/states.ts";
import { toUnicode } from "../../core/util/domain.ts";
import { getHandle } from "../accounts/accountPosts.ts";
import { getBanner } from "./banner.ts";
import { openProfileQrScanner } from "./openProfileQrScanner.ts";

/** Shows the account's address as a code that others can scan. */
export function showAccountCode(info: mastodon.v1.Account, instance: string): void {
  states.showQrCodeModal = {
    text: info.url,
    arena: info.avatarStatic,
    backgroundMask: getBanner(info).staticUrl,
    caption: toUnicode(getHandle(info, instance)),
    onScannerClick: openProfileQrScanner,
  };
}
