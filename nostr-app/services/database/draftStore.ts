import { answerTo } from "../util/answerTo.ts";
import type { Database } from "./database.ts";
import type { PostDraft } from "./records.ts";
import { StoreName } from "./stores.ts";

/** The queue of posts that no relay has yet. */
export function createDraftStore(database: Database) {
  return {
    async putPostDraft(draft: PostDraft): Promise<void> {
      await database.write(StoreName.POST_DRAFTS, (store) => answerTo(store.put(draft)));
    },
    async deletePostDraft(id: string): Promise<void> {
      await database.write(StoreName.POST_DRAFTS, (store) => answerTo(store.delete(id)));
    },
    getAllPostDrafts(): Promise<PostDraft[]> {
      return database.read(StoreName.POST_DRAFTS, (store) => answerTo(store.getAll()));
    },
  };
}
