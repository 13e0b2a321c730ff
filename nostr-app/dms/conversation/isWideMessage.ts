import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmMessage } from "../../services/database/records.ts";
import { isImageUrl } from "../../services/util/urlTests.ts";

const MAY_SHOW_BLOCK = /https?:\/\/|nostr:(?:note1|nevent1|naddr1)|note1|nevent1|lnbc/i;

/** Whether a message may show something that needs all the width there is; pictures alone don't. */
export function isWideMessage({ content, decryptedRumor }: DmMessage): boolean {
  if (decryptedRumor.kind === AdditionalKind.RUMOR_FILE) return true;
  if (!MAY_SHOW_BLOCK.test(content)) return false;
  const words = content.split(/\s+/).filter(Boolean);
  return !words.every((word) => /^https?:\/\//i.test(word) && isImageUrl(word));
}
