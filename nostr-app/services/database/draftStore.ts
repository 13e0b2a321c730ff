import { answerTo } from "../util/answerTo.ts";
import type { Database } from "./database.ts";
import type { PostDraft } from "./records.ts";
import { StoreName } from "./stores.ts";

/** The queue of posts that no relay has yet. */
export function createDraftStore(database: Database) {
  return {
    putPostDraft: (draft: PostDraft): Promise<void> => database.put(StoreName.POST_DRAFTS, draft),
    async deletePostDraft(id: string): Promise<void> {
      await database.write(StoreName.POST_DRAFTS, (store) => answerTo(store.delete(id)));
    },
    async getPostDraft(id: string): Promise<PostDraft | undefined> {
      return database.read(StoreName.POST_DRAFTS, (store) => answerTo(store.get(id)));
    },
    getAllPostDrafts(): Promise<PostDraft[]> {
      return database.read(StoreName.POST_DRAFTS, (store) => answerTo(store.getAll()));
    },
  };
}
