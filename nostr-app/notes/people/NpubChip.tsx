import { CopyChip } from "../../accounts/people/CopyChip.tsx";
import { formatNpub, pubkeyToNpub } from "../../services/events/userIds.ts";

const SHOWN_LENGTH = 24;

/** The code by which others find somebody. */
export function NpubChip({ pubkey }: { pubkey: string }) {
  const npub = pubkeyToNpub(pubkey) ?? "";
  return <CopyChip text={npub} shownText={formatNpub(npub, SHOWN_LENGTH)} />;
}
