import type { NostrEvent } from "nostr-tools/core";
import type { DraftEvent } from "../services/events/draftEvent.ts";
import { clientService } from "../services/singletons.ts";
import type { NostrValue } from "./contexts/NostrContext.ts";
import { guardAccount } from "./guardAccount.ts";

interface OwnListChange {
  kind: number;
  /** Gives the list's new tags, or nothing when it is as wanted. */
  change: (tags: string[][]) => string[][] | undefined;
  createDraft: (tags: string[][], content: string) => DraftEvent;
  /** Stores and shows what was published. */
  update: (event: NostrEvent) => Promise<void>;
}

/** Changes the tags of the newest list that there is. The content, which may hold a private part, stays as it is. */
export async function changeOwnList(
  { pubkey, publish, followAccount }: Pick<NostrValue, "pubkey" | "publish" | "followAccount">,
  { kind, change, createDraft, update }: OwnListChange,
): Promise<void> {
  if (!pubkey) return;
  const checkAccount = guardAccount(followAccount);
  await clientService.changeOwnEvent({
    pubkey,
    kind,
    change(event) {
      const tags = change(event?.tags ?? []);
      return tags && createDraft(tags, event?.content ?? "");
    },
    async save(draft) {
      checkAccount();
      await update(await publish(draft));
    },
  });
}
