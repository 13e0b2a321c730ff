import type { NostrEvent } from "nostr-tools/core";
import { type Signer, signEventWith } from "../../services/client/signer.ts";
import type { IndexedDbService } from "../../services/database/indexedDbService.ts";
import { isReplaceableKind } from "../../services/events/coordinates.ts";
import { type DraftEvent, SAME_DRAFT_PERIOD } from "../../services/events/draftEvent.ts";
import { minePow } from "../../services/events/proofOfWork.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";

/** Who signs, from the beginning of an action to its end. */
export interface Author {
  account: AccountPointer;
  signer: Signer;
}

const MAX_UNPUBLISHED = 200;

export interface SignDraftsDeps {
  database: Pick<IndexedDbService, "getReplaceableEvent">;
}

export function createSignDrafts({ database }: SignDraftsDeps) {
  /** Signed events that relays may or may not have, by what the user wanted to say. */
  const unpublished = new BoundedMap<string, { signing: Promise<NostrEvent>; draftedAt: number }>({
    maxSize: MAX_UNPUBLISHED,
  });

  /** Relays and the database drop a version that is not newer than theirs, and the change would be lost. */
  async function chooseDate(pubkey: string, draft: DraftEvent): Promise<number> {
    if (!isReplaceableKind(draft.kind)) return draft.created_at;
    const stored = await database.getReplaceableEvent(pubkey, draft.kind, getFirstTagValue(draft, "d"));
    return Math.max(draft.created_at, stored ? stored.created_at + 1 : 0);
  }

  async function sign({ account, signer }: Author, draft: DraftEvent, minPow: number): Promise<NostrEvent> {
    const { pubkey } = account;
    // A slow phone signs longer than a press may wait for its answer.
    await new Promise((resolve) => setTimeout(resolve));
    const copy = { ...structuredClone(draft), created_at: await chooseDate(pubkey, draft) };
    return signEventWith(signer, minPow > 0 ? await minePow({ ...copy, pubkey }, minPow) : copy);
  }

  return {
    /**
     * Signs a draft. Until `forget` is called the same draft gives the same event for some minutes: sent again after a
     * lost answer, it is there once. Only of lists and other replaceable events each version is a new one.
     */
    async signDraft(author: Author, draft: DraftEvent, minPow = 0) {
      if (isReplaceableKind(draft.kind)) {
        return { event: await sign(author, draft, minPow), forget: () => {} };
      }
      const { pubkey, signerType } = author.account;
      const key = JSON.stringify([pubkey, signerType, draft.kind, draft.content, draft.tags, minPow]);
      const known = unpublished.get(key);
      const isSame = known && Math.abs(draft.created_at - known.draftedAt) <= SAME_DRAFT_PERIOD;
      const attempt = isSame ? known : { signing: sign(author, draft, minPow), draftedAt: draft.created_at };
      unpublished.set(key, attempt);
      const forget = () => void unpublished.delete(key);
      attempt.signing.catch(forget);
      return { event: await attempt.signing, forget };
    },
  };
}
