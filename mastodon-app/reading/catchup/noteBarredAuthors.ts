import { getPlainQuote } from "../../core/content/statusPeek.ts";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { barPerson } from "../../core/state/barredPeople.ts";
import type { CatchupPost } from "./catchupPosts.ts";

/** Who has been asked about; whoever is barred in this page later is noted at once. */
const known: Record<string, Relationship> = {};

/** Learns whom the user has muted or blocked since the posts were gathered: before this page was loaded, or elsewhere. */
export async function noteBarredAuthors(posts: readonly CatchupPost[]): Promise<void> {
  const people = posts.flatMap((post) => {
    const shown = post.reblog ?? post;
    const quoted = getPlainQuote(shown);
    return [post.account, shown.account, quoted?.account].filter((account) => account != null);
  });
  const found = await fetchRelationships(people, known);
  Object.assign(known, found);
  for (const account of new Map(people.map((person) => [person.id, person])).values()) {
    const { blocking, mutingNotifications } = found?.[account.id] ?? {};
    // Somebody may be muted and still be welcome among the notifications.
    if (blocking || mutingNotifications) barPerson(account, blocking ? "blocked_account" : "muted_account");
  }
}
