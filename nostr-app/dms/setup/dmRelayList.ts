import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import { changeOwnList } from "../../providers/ownListChange.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { createDmRelaysDraftEvent } from "../../services/events/listDrafts.ts";
import { getTagValues } from "../../services/events/tags.ts";
import { clientService } from "../../services/singletons.ts";
import { normalizeUrl } from "../../services/util/url.ts";

const readUrls = (event: { tags: string[][] }): string[] => [
  ...new Set(getTagValues(event, "relay").map(normalizeUrl).filter(Boolean)),
];

/** The account's relays for messages. Fails when nobody could tell them. */
export async function loadDmRelays(pubkey: string): Promise<string[]> {
  const event = await clientService.findReplaceableEvent(pubkey, AdditionalKind.DM_RELAYS);
  return event ? readUrls(event) : [];
}

export interface DmRelayChange {
  added: string[];
  removed: string[];
}

/**
 * Publishes the newest list with these relays more and those less: another device may have changed it too. When nothing
 * would be left of it, nobody could write to the account, and what the user sees counts. Gives the list as it is now.
 */
export async function changeDmRelays(
  nostr: Pick<NostrValue, "pubkey" | "publish" | "followAccount">,
  { added, removed }: DmRelayChange,
  shown: string[],
): Promise<string[]> {
  let wanted = shown;
  await changeOwnList(nostr, {
    kind: AdditionalKind.DM_RELAYS,
    change: (tags) => {
      const urls = readUrls({ tags });
      const kept = urls.filter((url) => !removed.includes(url));
      const changed = [...new Set([...kept, ...added])];
      wanted = changed.length > 0 ? changed : shown;
      const isSame = wanted.length === urls.length && wanted.every((url) => urls.includes(url));
      return isSame ? undefined : createDmRelaysDraftEvent(wanted).tags;
    },
    createDraft: (tags) => ({ ...createDmRelaysDraftEvent([]), tags }),
    update: clientService.updateReplaceableEventCache,
  });
  return wanted;
}
