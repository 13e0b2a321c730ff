import { isEmptyPost } from "../../dataHelpers.ts";
import { untrack } from "../../signals.ts";
import type { PostView } from "../../wire.ts";
import { changeEntry, type MutationDeps } from "./deps.ts";

/**
 * For a reply that is about to be written or deleted. Gives what to call once the server has done so: the answered
 * post then counts one more or one less, unless a load in between has counted already.
 */
export function prepareReplyCount(
  { dataStore }: Pick<MutationDeps, "dataStore">,
  answeredUri: string | undefined,
  by: 1 | -1,
): () => void {
  const answered = answeredUri && untrack(() => dataStore.$posts.get(answeredUri));
  if (!answered || isEmptyPost(answered) || answered.replyCount === undefined) return () => {};
  const { uri } = answered;
  const expected = Math.max(0, answered.replyCount + by);
  const update = (post: PostView): PostView => {
    const { replyCount = expected } = post;
    const isCounted = by > 0 ? replyCount >= expected : replyCount <= expected;
    return isCounted ? post : { ...post, replyCount: expected };
  };
  return () => {
    dataStore.recentPostChanges.add(uri, update);
    changeEntry(dataStore.$posts, uri, (post) => (isEmptyPost(post) ? post : update(post)));
  };
}
