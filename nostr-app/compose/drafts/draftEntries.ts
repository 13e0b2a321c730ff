import type { IndexedDbService } from "../../services/database/indexedDbService.ts";
import type { PostDraft, WrittenDraft } from "../../services/database/records.ts";
import { runInTurn } from "../../services/util/runInTurn.ts";

export interface DraftEntriesDeps {
  database: Pick<IndexedDbService, "getAllPostDrafts" | "getPostDraft" | "putPostDraft" | "deletePostDraft">;
  /** Carries the ids of changed entries from tab to tab. */
  channel: Pick<BroadcastChannel, "postMessage" | "addEventListener">;
  /** Whether this tab is sending the post. */
  isRunning: (id: string) => boolean;
  /** No other tab works on an entry any more that one of them has changed. */
  onFree: (id: string) => void;
}

/** Who works on an entry has its turn until the end. */
export const getTurnName = (id: string) => `post ${id}`;

export const isWritten = (entry: PostDraft): entry is WrittenDraft => entry.status === "draft";

export type DraftEntries = ReturnType<typeof createDraftEntries>;

/** What is in the queue of posts: the same on the device, in this page and in other tabs. */
export function createDraftEntries({ database, channel, isRunning, onFree }: DraftEntriesDeps) {
  const entries = new Map<string, PostDraft>();
  /** Those that the device refused to keep. */
  const unstoredIds = new Set<string>();
  /** Other tabs have changed these, or are sending them: how often this tab still has to look. */
  const awaited = new Map<string, number>();
  const listeners = new Set<() => void>();
  let idsChangedWhileLoading: Set<string> | undefined;

  function notify(): void {
    for (const listener of listeners) listener();
  }
  function announce(id: string): void {
    idsChangedWhileLoading?.add(id);
    notify();
    channel.postMessage(id);
  }

  async function keep(entry: PostDraft): Promise<void> {
    await database.putPostDraft(entry);
    unstoredIds.delete(entry.id);
    entries.set(entry.id, entry);
    announce(entry.id);
  }
  async function remove(id: string): Promise<void> {
    await database.deletePostDraft(id);
    unstoredIds.delete(id);
    entries.delete(id);
    announce(id);
  }

  /** What another tab has made of an entry. */
  async function refresh(id: string): Promise<void> {
    if (unstoredIds.has(id)) return;
    try {
      const stored = await database.getPostDraft(id);
      if (stored) entries.set(id, stored);
      else entries.delete(id);
    } catch (error) {
      console.warn("A post that changed in another tab could not be read:", error);
    }
    notify();
  }

  channel.addEventListener("message", async ({ data: id }: MessageEvent<unknown>) => {
    if (typeof id !== "string" || isRunning(id)) return;
    awaited.set(id, (awaited.get(id) ?? 0) + 1);
    notify();
    // Only waits for who is at work: a page in the background must not keep the turn itself.
    await runInTurn(getTurnName(id), async () => {});
    await refresh(id);
    const looks = (awaited.get(id) ?? 1) - 1;
    if (looks > 0) awaited.set(id, looks);
    else awaited.delete(id);
    notify();
    if (looks === 0) onFree(id);
  });

  return {
    get: (id: string): PostDraft | undefined => entries.get(id),
    getAll: (): PostDraft[] => [...entries.values()],
    /** Another tab may be sending the post. */
    isAwaited: (id: string): boolean => awaited.has(id),
    announce,
    refresh,

    /** These two fail when the device refuses the change, and then change nothing. */
    keep,
    remove,
    /** For a post on its way: a device that is full must not keep it from the relays. */
    async keepAnyway(entry: PostDraft): Promise<void> {
      await keep(entry).catch((error: unknown) => {
        console.warn("The device refused to keep a post:", error);
        unstoredIds.add(entry.id);
        entries.set(entry.id, entry);
        announce(entry.id);
      });
    },
    async removeAnyway(id: string): Promise<void> {
      await remove(id).catch((error: unknown) => {
        console.warn("The device refused to remove a post:", error);
        entries.delete(id);
        announce(id);
      });
    },

    /** Takes in what the device has; what this page has changed meanwhile stays as it is. */
    async load(): Promise<void> {
      idsChangedWhileLoading = new Set();
      try {
        for (const entry of await database.getAllPostDrafts()) {
          if (!idsChangedWhileLoading.has(entry.id)) entries.set(entry.id, entry);
        }
        notify();
      } finally {
        idsChangedWhileLoading = undefined;
      }
    },

    /** Returns what ends the listening. */
    listen(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
