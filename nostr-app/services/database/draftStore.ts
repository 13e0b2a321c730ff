import { findBrowserStorage } from "../settings/deviceStore.ts";
import { answerTo } from "../util/answerTo.ts";
import { isPageLeft } from "../util/transact.ts";
import type { Database } from "./database.ts";
import type { PostDraft } from "./records.ts";
import { StoreName } from "./stores.ts";

const LAST_WORDS_KEY = "lastWords";

/** What pages wrote last, until somebody asks for drafts. */
function readLastWords(): PostDraft[] {
  try {
    const drafts: unknown = JSON.parse(findBrowserStorage()?.getItem(LAST_WORDS_KEY) ?? "[]");
    return Array.isArray(drafts) ? drafts : [];
  } catch {
    return [];
  }
}

/** Safari writes nothing into the database any more once a page is being left. */
function keepLastWords(draft: PostDraft): boolean {
  try {
    const others = readLastWords().filter(({ id }) => id !== draft.id);
    localStorage.setItem(LAST_WORDS_KEY, JSON.stringify([...others, draft]));
    return true;
  } catch {
    return false;
  }
}

/** The queue of posts that no relay has yet. */
export function createDraftStore(database: Database) {
  /** Before anything else is done here, so that nothing newer is written over. */
  async function takeIn(): Promise<void> {
    const drafts = readLastWords();
    if (drafts.length === 0) return;
    await database.write(StoreName.POST_DRAFTS, async (store) => {
      for (const draft of drafts) store.put(draft);
    });
    findBrowserStorage()?.removeItem(LAST_WORDS_KEY);
  }

  async function put(draft: PostDraft): Promise<void> {
    await takeIn();
    await database.put(StoreName.POST_DRAFTS, draft);
  }

  const underWay = new Set<PostDraft>();
  globalThis.window?.addEventListener("pagehide", () => underWay.forEach(keepLastWords));

  return {
    async putPostDraft(draft: PostDraft): Promise<void> {
      if (isPageLeft() && keepLastWords(draft)) return;
      underWay.add(draft);
      await put(draft).finally(() => underWay.delete(draft));
    },
    async deletePostDraft(id: string): Promise<void> {
      await takeIn();
      await database.write(StoreName.POST_DRAFTS, (store) => answerTo(store.delete(id)));
    },
    async getPostDraft(id: string): Promise<PostDraft | undefined> {
      await takeIn();
      return database.read(StoreName.POST_DRAFTS, (store) => answerTo(store.get(id)));
    },
    async getAllPostDrafts(): Promise<PostDraft[]> {
      await takeIn();
      return database.read(StoreName.POST_DRAFTS, (store) => answerTo(store.getAll()));
    },
  };
}
