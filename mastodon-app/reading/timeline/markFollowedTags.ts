/*
 * Matches posts against the followed hashtags first, then asks how the user stands to the authors
 * of those that matched, and notes the names in the shared state where the author isn't followed.
 */
import { extractHashtags } from "../../core/content/extractHashtags.ts";
import { fetchRelationships } from "../../core/kit/people/relationships.ts";
import { getFollowedTags } from "../../core/state/followedTags.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";

/** Marks posts that came through a followed hashtag, not through somebody whom the user follows. */
export async function markFollowedTags(posts: readonly StoredStatus[], instance: string): Promise<void> {
  const followed = await getFollowedTags();
  if (followed.length === 0) return;
  const found = posts.flatMap((post) => {
    const key = statusKey(post.id, instance);
    if (!key || post.reblog || states.statusFollowedTags[key]) return [];
    // Compared in lower case, so a post tagged "Cats" matches a followed "cats"; the names that
    // are stored keep the spelling of the followed tag.
    const own = new Set(
      [...extractHashtags(post.content), ...(post.tags ?? []).map(({ name }) => name)].map((name) =>
        name.toLowerCase(),
      ),
    );
    const names = followed.map(({ name }) => name).filter((name) => own.has(name.toLowerCase()));
    return names.length > 0 ? [{ key, names, account: post.account }] : [];
  });
  if (found.length === 0) return;
  const relationships = await fetchRelationships(found.map(({ account }) => account));
  for (const { key, names, account } of found) {
    // Just a plain false counts: when the answer is missing, the post stays unmarked and a later
    // call can try it again.
    if (relationships?.[account.id]?.following === false) states.statusFollowedTags[key] = names;
  }
}
