import { findBrowserStorage } from "../settings/deviceStore.ts";
import { answerTo } from "../util/answerTo.ts";
import { isPageLeft } from "../util/leftPage.ts";
import { runInTurn } from "../util/runInTurn.ts";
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

const isFull = (error: unknown) => error instanceof DOMException && error.name === "QuotaExceededError";

/** Where the database had no room for the last words, something newer may have found some since. */
const chooseNewer = (words: PostDraft, stored: PostDraft | undefined) =>
  stored && stored.updatedAt > words.updatedAt ? stored : words;

/** The queue of posts that no relay has yet. */
export function createDraftStore(database: Database) {
  async function takeInWords(): Promise<void> {
    const drafts = readLastWords();
    await database.write(StoreName.POST_DRAFTS, async (store) => {
      for (const draft of drafts) store.put(chooseNewer(draft, await answerTo(store.get(draft.id))));
    });
    // Another page may have been left meanwhile.
    const taken = drafts.map((draft) => JSON.stringify(draft));
    writeLastWords(readLastWords().filter((draft) => !taken.includes(JSON.stringify(draft))));
  }
  /**
   * Before anything else is done here, and by one page at a time, so that nothing newer is written over. Where the database
   * has no room for them they stay where they are, and are found there.
   */
  async function takeIn(): Promise<void> {
    if (readLastWords().length === 0) return;
    await runInTurn("last words", takeInWords).catch((error: unknown) =>
      console.warn("[database] the last words of a page could not be taken in:", error),
    );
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
      await put(draft)
        .catch((error: unknown) => {
          // A full device has room here. Phones end pages without a last moment.
          if (!isFull(error) || !keepLastWords(draft)) throw error;
        })
        .finally(() => underWay.delete(draft));
    },
    async deletePostDraft(id: string): Promise<void> {
      await takeIn();
      await database.write(StoreName.POST_DRAFTS, (store) => answerTo(store.delete(id)));
      const waiting = readLastWords();
      if (waiting.length > 0) writeLastWords(waiting.filter((draft) => draft.id !== id));
    },
    async getPostDraft(id: string): Promise<PostDraft | undefined> {
      await takeIn();
      const stored = await database.read(StoreName.POST_DRAFTS, (store) => answerTo(store.get(id)));
      const words = readLastWords().find((draft) => draft.id === id);
      return words ? chooseNewer(words, stored) : stored;
    },
    async getAllPostDrafts(): Promise<PostDraft[]> {
      await takeIn();
      const stored: PostDraft[] = await database.read(StoreName.POST_DRAFTS, (store) =>
        answerTo(store.getAll()),
      );
      const drafts = new Map(stored.map((draft) => [draft.id, draft]));
      for (const words of readLastWords()) drafts.set(words.id, chooseNewer(words, drafts.get(words.id)));
      return [...drafts.values()];
    },
  };
}
