import { useEffect, useState } from "react";
import type { PostDraft } from "../../services/database/records.ts";
import { postDraftService } from "./postDraftService.ts";

/** Looks at the queue now and whenever something in it changes. */
function useQueue<T>(pubkey: string | null, read: (pubkey: string) => T, empty: T): T {
  const [, setChanges] = useState(0);
  useEffect(() => postDraftService.listen(() => setChanges((count) => count + 1)), []);
  return pubkey ? read(pubkey) : empty;
}

const NO_DRAFTS: PostDraft[] = [];
const NO_COUNTS = { draft: 0, pending: 0, failed: 0 };

/** The entries of an account, the newest first. */
export const usePostDrafts = (pubkey: string | null) => useQueue(pubkey, postDraftService.list, NO_DRAFTS);

export const useDraftCounts = (pubkey: string | null) =>
  useQueue(pubkey, postDraftService.countByStatus, NO_COUNTS);
