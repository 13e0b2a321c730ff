import { isEmptyPost } from "../../core/dataHelpers.ts";
import { untrack } from "../../core/signals.ts";
import type { PostView } from "../../core/wire.ts";
import { changeEntry, type MutationDeps } from "./deps.ts";

/**
 * For a reply or quote that is about to be written or deleted. Gives what to call once the server has done so: the
 * post that it answers or quotes then counts one more or one less, unless a load in between has counted already.
 */
export function prepareCount(
  { dataStore }: Pick<MutationDeps, "dataStore">,
  uri: string | undefined,
  name: "replyCount" | "quoteCount",
  by: 1 | -1,
): () => void {
  const counting = uri && untrack(() => dataStore.$posts.get(uri));
  if (!counting || isEmptyPost(counting) || counting[name] === undefined) return () => {};
  const expected = Math.max(0, counting[name] + by);
  const update = (post: PostView): PostView => {
    const count = post[name] ?? expected;
    const isCounted = by > 0 ? count >= expected : count <= expected;
    return isCounted ? post : { ...post, [name]: expected };
  };
  return () => {
    dataStore.recentPostChanges.add(counting.uri, update);
    changeEntry(dataStore.$posts, counting.uri, (post) => (isEmptyPost(post) ? post : update(post)));
  };
}
