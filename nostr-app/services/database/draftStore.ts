import { findBrowserStorage } from "../settings/deviceStore.ts";
import { answerTo } from "../util/answerTo.ts";
import { runInTurn } from "../util/runInTurn.ts";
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

function writeLastWords(drafts: PostDraft[]): void {
  if (drafts.length > 0) localStorage.setItem(LAST_WORDS_KEY, JSON.stringify(drafts));
  else localStorage.removeItem(LAST_WORDS_KEY);
}

/** Safari writes nothing into the database any more once a page is being left. */
function keepLastWords(draft: PostDraft): boolean {
  try {
    writeLastWords([...readLastWords().filter(({ id }) => id !== draft.id), draft]);
    return true;
  } catch {
    return false;
  }
}

/** The queue of posts that no relay has yet. */
export function createDraftStore(database: Database) {
  async function takeInWords(): Promise<void> {
    const drafts = readLastWords();
    await database.write(StoreName.POST_DRAFTS, async (store) => {
      for (const draft of drafts) store.put(draft);
    });
    // Another page may have been left meanwhile.
    const taken = drafts.map((draft) => JSON.stringify(draft));
    writeLastWords(readLastWords().filter((draft) => !taken.includes(JSON.stringify(draft))));
  }
  /** Before anything else is done here, and by one page at a time, so that nothing newer is written over. */
  async function takeIn(): Promise<void> {
    if (readLastWords().length > 0) await runInTurn("last words", takeInWords);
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
