import type { mastodon } from "masto";
import { getVisibleTextLength } from "../../core/content/getVisibleTextLength.ts";
import type { StoredStatus } from "../../core/state/states.ts";

type Account = mastodon.v1.Account;

export interface NestedReply {
  id: string;
  account: Account;
  repliesCount: number;
  weight: number;
  level: number;
  replies?: NestedReply[];
}

export interface ThreadEntry {
  id: string;
  kind: "ancestor" | "ghost" | "hero" | "descendant";
  account?: Account;
  /** Whom a missing post belongs to */
  inReplyToAccountId?: string | null;
  repliesCount?: number;
  weight: number;
  createdAt?: string;
  /** Written by the author of the post that was opened */
  isThread?: boolean;
  replies?: NestedReply[];
}

export interface ThreadContext {
  ancestors: readonly StoredStatus[];
  descendants: readonly StoredStatus[];
}

export interface BuiltThread {
  entries: ThreadEntry[];
  /** Posts that the author wrote in a row, without the opened one; 0 when others stand between */
  ownCount: number;
  descendantsCount: number;
  /** Some have no place: what they answer can't be shown. */
  hasLostReplies?: boolean;
}

const UNIT = 140;

/** About how much of the screen a post takes; a full text without anything else is 1. */
export function postWeight({ spoilerText, content, mediaAttachments, poll, card }: StoredStatus): number {
  const text = getVisibleTextLength(`${spoilerText ?? ""}${content ?? ""}`);
  const media = mediaAttachments?.length ? UNIT : 0;
  const choices = (poll?.options.length ?? 0) * 35;
  return (text + media + choices + (card && !media && !choices ? 70 : 0)) / UNIT;
}

/** So many answers to answers are drawn within each other. The page has no room for thousands; what lies deeper has a link. */
const DEEPEST = 100;

const byTime = (a: StoredStatus, b: StoredStatus) => Date.parse(a.createdAt) - Date.parse(b.createdAt);

/** Only replies that answered this version of an edited post. */
export function filterByVersion(
  descendants: readonly StoredStatus[],
  versions: readonly { createdAt: string }[],
  index: number,
): readonly StoredStatus[] {
  const start = Date.parse(versions[index]?.createdAt ?? "") || 0;
  const end = Date.parse(versions[index - 1]?.createdAt ?? "") || Number.POSITIVE_INFINITY;
  return descendants.filter(({ editedAt, createdAt }) => {
    const time = Date.parse(editedAt ?? createdAt);
    return time >= start && time <= end;
  });
}

function addGhosts(ancestors: readonly StoredStatus[], hero: StoredStatus): ThreadEntry[] {
  const known = new Set(ancestors.map(({ id }) => id));
  const seen = new Set<string>();
  return [...ancestors, hero].flatMap((post): ThreadEntry[] => {
    const { id, inReplyToId, inReplyToAccountId, account, repliesCount, createdAt } = post;
    const isMissing = inReplyToId && !known.has(inReplyToId) && !seen.has(inReplyToId);
    if (isMissing) seen.add(inReplyToId);
    const ghost = isMissing
      ? [{ id: inReplyToId, kind: "ghost", inReplyToAccountId, weight: 0 } as const]
      : [];
    if (post === hero) return ghost;
    return [...ghost, { id, kind: "ancestor", account, repliesCount, createdAt, weight: postWeight(post) }];
  });
}

/** Puts a post, what it answers and what answers it in the order of reading. */
export function buildThread(hero: StoredStatus, context: ThreadContext): BuiltThread {
  const author = hero.account.id;
  const ancestors = addGhosts([...context.ancestors].sort(byTime), hero);
  const isOwnThread = ancestors.every(({ kind, account }) => kind === "ghost" || account?.id === author);
  const descendants = [...context.descendants].sort(byTime);
  const known = new Set(descendants.map(({ id }) => id));
  const nested = new Map<string, StoredStatus[]>();
  const topById = new Map<string, StoredStatus>();

  for (const post of descendants) {
    const { inReplyToId, inReplyToAccountId, account } = post;
    const parent = topById.get(inReplyToId ?? "");
    const goesOn = !inReplyToAccountId && account.id === author && parent?.account.id === author;
    if (inReplyToAccountId === account.id || inReplyToId === hero.id || goesOn) topById.set(post.id, post);
    else if (inReplyToId && known.has(inReplyToId)) {
      const others = nested.get(inReplyToId);
      if (others) others.push(post);
      else nested.set(inReplyToId, [post]);
    }
  }
  const top = [...topById.values()];

  const nest = (id: string, level: number): NestedReply[] | undefined =>
    nested.get(id)?.map((post) => ({
      id: post.id,
      account: post.account,
      // Some servers count none.
      repliesCount: Math.max(post.repliesCount || 0, nested.get(post.id)?.length ?? 0),
      weight: postWeight(post),
      level,
      replies: level < DEEPEST ? nest(post.id, level + 1) : undefined,
    }));

  const placed = new Set(topById.keys());
  // It grows while it is read.
  for (const id of placed) for (const reply of nested.get(id) ?? []) placed.add(reply.id);

  const own = top.filter(({ account }) => account.id === author);
  const others = top.filter(({ account }) => account.id !== author);
  return {
    entries: [
      ...ancestors.map((entry) => ({ ...entry, isThread: isOwnThread && entry.kind !== "ghost" })),
      {
        id: hero.id,
        kind: "hero",
        account: hero.account,
        weight: postWeight(hero),
        createdAt: hero.createdAt,
      },
      ...[...own, ...others].map(
        (post): ThreadEntry => ({
          id: post.id,
          kind: "descendant",
          account: post.account,
          isThread: post.account.id === author,
          weight: postWeight(post),
          createdAt: post.createdAt,
          replies: nest(post.id, 2),
        }),
      ),
    ],
    ownCount: isOwnThread ? ancestors.length + own.length : 0,
    descendantsCount: descendants.length,
    hasLostReplies: placed.size < known.size,
  };
}

/** All that is said below a list of replies; the server's count where its replies aren't known. */
export function countComments(replies: readonly NestedReply[]): number {
  return replies.reduce(
    (count, { replies: below, repliesCount }) => count + 1 + (below ? countComments(below) : repliesCount),
    0,
  );
}
