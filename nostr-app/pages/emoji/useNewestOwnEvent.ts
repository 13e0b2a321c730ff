import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useState } from "react";
import { readNewestOwnEvent } from "../../providers/readNewestOwnEvent.ts";
import type { ReplaceableKey } from "../../services/client/lookups/replaceableKeys.ts";
import { askUntilAnswered } from "../../services/util/askUntilAnswered.ts";

/**
 * The version from which somebody can begin to edit, null where there is none. Nothing until the relays have said so:
 * saving an older version would undo what another device has done. `isLate` says that they were asked in vain so far.
 */
export function useNewestOwnEvent({ pubkey, kind, d }: ReplaceableKey) {
  const [newest, setNewest] = useState<NostrEvent | null>();
  const [isLate, setIsLate] = useState(false);
  useEffect(() => {
    const ended = new AbortController();
    const ask = () => readNewestOwnEvent({ pubkey, kind, ...(d !== undefined && { d }) });
    void askUntilAnswered(ask, {
      signal: ended.signal,
      onFailure(error) {
        console.warn("[emoji] the newest version could not be asked for:", error);
        setIsLate(true);
      },
    }).then((event) => event !== undefined && setNewest(event));
    return () => ended.abort();
  }, [pubkey, kind, d]);
  return { newest, isLate };
}
