import type { NostrEvent } from "nostr-tools/core";
import type { OwnEventChange } from "../services/client/ownEventChanges.ts";
import type { DraftEvent } from "../services/events/draftEvent.ts";
import { clientService } from "../services/singletons.ts";
import type { NostrValue } from "./contexts/NostrContext.ts";
import { guardAccount } from "./guardAccount.ts";

interface OwnListChange extends Pick<OwnEventChange<void>, "kind" | "patienceMs" | "confirmsFirst"> {
  /** Gives the list's new tags, or nothing when it is as wanted. */
  change: (tags: string[][], isThere: boolean) => string[][] | undefined | Promise<string[][] | undefined>;
  createDraft: (tags: string[][], content: string) => DraftEvent;
  /** Stores and shows the newest list, whether it was changed here or was as wanted already. */
  update: (event: NostrEvent) => Promise<void>;
}

/** Changes the tags of the newest list that there is. The content, which may hold a private part, stays as it is. */
export async function changeOwnList(
  { pubkey, publish, followAccount }: Pick<NostrValue, "pubkey" | "publish" | "followAccount">,
  { change, createDraft, update, ...options }: OwnListChange,
): Promise<void> {
  if (!pubkey) return;
  const checkAccount = guardAccount(followAccount);
  await clientService.changeOwnEvent({
    ...options,
    pubkey,
    async change(event) {
      checkAccount();
      const tags = await change(event?.tags ?? [], event !== null);
      if (tags) return createDraft(tags, event?.content ?? "");
      // Another device has done it already, or an answer was lost, and this one doesn't show it yet.
      if (event) await update(event);
      return undefined;
    },
    async save(draft) {
      checkAccount();
      await update(await publish(draft));
    },
  });
}
