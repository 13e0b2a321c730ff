import type { NostrEvent } from "nostr-tools/core";
import { BoundedMap } from "../util/boundedMap.ts";

/** An event before it is signed. */
export type DraftEvent = Pick<NostrEvent, "kind" | "content" | "tags" | "created_at">;

const getNowSeconds = () => Math.floor(Date.now() / 1000);

export function createDraftEvent(kind: number, tags: string[][], content = ""): DraftEvent {
  return { kind, content, tags, created_at: getNowSeconds() };
}

/** Seconds for which equal drafts count as the same one. */
export const SAME_DRAFT_PERIOD = 300;

const creationTimes = new BoundedMap<string, number>({ maxSize: 500 });

function getDraftKey({ content, kind, tags }: Omit<DraftEvent, "created_at">): string {
  return JSON.stringify({ content, kind, tags });
}

/**
 * Dates a draft. One that is built again soon keeps its first date, and so its id: what is sent a second time after a
 * lost answer is the same event.
 */
export function stabilizeDraftEvent({ kind, content, tags }: Omit<DraftEvent, "created_at">): DraftEvent {
  const draft = { kind, content, tags: tags.map((tag) => [...tag]) };
  const key = getDraftKey(draft);
  const now = getNowSeconds();
  const known = creationTimes.get(key);
  const created_at = known !== undefined && known <= now && now - known <= SAME_DRAFT_PERIOD ? known : now;
  creationTimes.set(key, created_at);
  return { ...draft, created_at };
}

/** To be called once the draft is signed: the next equal one is meant to be another event. */
export function clearDraftEventCache(draft: Omit<DraftEvent, "created_at">): void {
  creationTimes.delete(getDraftKey(draft));
}
