import type { StoredStatus } from "../../core/state/states.ts";
import type { ThreadContext } from "./buildThread.ts";

/**
 * Some servers send a whole conversation, told apart only by whether it was written before the post or after it. Keeps what
 * the post answers and what answers it. Where a post above is missing, nobody can tell, and all stays.
 */
export function keepBranch(hero: StoredStatus, context: ThreadContext): ThreadContext {
  const { ancestors, descendants } = context;
  const all = new Map([...ancestors, ...descendants].map((post) => [post.id, post]));
  const above = new Set<StoredStatus>();
  let top = hero;
  for (;;) {
    const parent = all.get(top.inReplyToId ?? "");
    if (!parent || above.has(parent)) break;
    above.add(parent);
    top = parent;
  }
  if (top.inReplyToId) return context;

  const sources = new Map<StoredStatus, string | null | undefined>();

  /** What the first known post answers on the way up, without going past the opened one or those above it */
  function findSource(post: StoredStatus): string | null | undefined {
    const passed: StoredStatus[] = [];
    let first = post;
    // Whoever has been on a way before knows its end; so posts that answer each other in a circle have one, too.
    while (!sources.has(first)) {
      passed.push(first);
      sources.set(first, first.inReplyToId);
      const parent = all.get(first.inReplyToId ?? "");
      if (!parent || parent.id === hero.id || above.has(parent)) break;
      first = parent;
    }
    const source = sources.get(first);
    for (const one of passed) sources.set(one, source);
    return source;
  }
  const aboveIds = new Set([...above].map(({ id }) => id));
  return {
    // From the top: posts of the same second stay in the order that they come in.
    ancestors: [...above].reverse(),
    descendants: [
      // A reply can have come before the post itself.
      ...ancestors.filter((post) => !above.has(post) && findSource(post) === hero.id),
      ...descendants.filter((post) => !above.has(post) && !aboveIds.has(findSource(post) ?? "")),
    ],
  };
}

/**
 * Some servers give an edited post another id, and what answers it names that one. When nothing answers the id that the
 * post was opened by, what answers a missing post of the same author belongs to it.
 */
export function joinAnswers(hero: StoredStatus, descendants: readonly StoredStatus[]): StoredStatus[] {
  const known = new Set(descendants.map(({ id }) => id));
  const isRenamed = hero.editedAt && descendants.every(({ inReplyToId }) => inReplyToId !== hero.id);
  return descendants.map((post) => {
    const isLost = post.inReplyToAccountId === hero.account.id && !known.has(post.inReplyToId ?? "");
    return isRenamed && isLost ? { ...post, inReplyToId: hero.id } : post;
  });
}
