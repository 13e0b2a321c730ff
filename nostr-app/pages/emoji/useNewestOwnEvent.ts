import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useState } from "react";
import { readNewestOwnEvent } from "../../providers/readNewestOwnEvent.ts";
import type { ReplaceableKey } from "../../services/client/lookups/replaceableKeys.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";

const RETRY_DELAY_MS = 30_000;

/**
 * The version from which somebody can begin to edit, null where there is none. Nothing until the relays have said so:
 * saving an older version would undo what another device has done. `isLate` says that they were asked in vain so far.
 */
export function useNewestOwnEvent({ pubkey, kind, d }: ReplaceableKey) {
  const [newest, setNewest] = useState<NostrEvent | null>();
  const [isLate, setIsLate] = useState(false);
  useEffect(() => {
    const ended = new AbortController();
    const { signal } = ended;
    async function load(): Promise<void> {
      while (!signal.aborted) {
        try {
          const event = await readNewestOwnEvent({ pubkey, kind, ...(d !== undefined && { d }) });
          if (!signal.aborted) setNewest(event);
          return;
        } catch (error) {
          console.warn("[emoji] the newest version could not be asked for:", error);
          if (!signal.aborted) setIsLate(true);
          await untilOnline(RETRY_DELAY_MS, signal);
        }
      }
    }
    load();
    return () => ended.abort();
  }, [pubkey, kind, d]);
  return { newest, isLate };
}
