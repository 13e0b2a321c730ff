import type { NostrEvent } from "nostr-tools/core";
import type { ReplaceableKey } from "../services/client/lookups/replaceableKeys.ts";
import { clientService } from "../services/singletons.ts";

/** What somebody is about to edit, as the relays have it: null when there is none. Fails when nobody could be asked. */
export async function readNewestOwnEvent(key: ReplaceableKey): Promise<NostrEvent | null> {
  let newest: NostrEvent | null = null;
  await clientService.changeOwnEvent({
    ...key,
    change(event) {
      newest = event;
      return undefined;
    },
    save: () => undefined,
  });
  return newest;
}
