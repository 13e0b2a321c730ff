import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { supportsNativeQuote } from "../../core/api/features.ts";
import { t } from "../../core/i18n/t.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";

/** In a crowd the user says whom a reply mentions. */
export const MANY_PARTICIPANTS = 3;

export interface PostFacts {
  /** The server that the post was read from */
  instance: string;
  /** It is the user's own server, and they are logged in there. */
  canInteract: boolean;
  isOwn: boolean;
  mentionsMe: boolean;
  isOpen: boolean;
  canBoost: boolean;
  /** How many others take part; 0 when nobody is mentioned */
  participants: number;
  authorName: string;
}

/** What decides which actions a post offers. */
export function getPostFacts(post: StoredStatus, given?: string): PostFacts {
  const current = clientApi();
  const { instance, authenticated } = clientApi({ instance: given });
  const me = getCurrentAccountID();
  const canInteract = authenticated && instance === current.instance;
  const { account, mentions, visibility, inReplyToAccountId } = post;
  const isOwn = canInteract && account.id === me;
  const isOpen = visibility === "public" || visibility === "unlisted";
  const people = new Set([account.id, ...(mentions ?? []).map(({ id }) => id)]);
  people.delete(me ?? "");
  return {
    instance,
    canInteract,
    isOwn,
    mentionsMe: canInteract && (inReplyToAccountId === me || (mentions ?? []).some(({ id }) => id === me)),
    isOpen,
    canBoost: canInteract && (isOpen || (isOwn && visibility === "private")),
    participants: mentions?.length ? people.size : 0,
    authorName: account.username || account.acct,
  };
}

/** Older servers don't count quotes. */
export const getQuotesCount = (post: object): number =>
  ("quotesCount" in post && Number(post.quotesCount)) || 0;

export interface QuoteOffer {
  isAllowed: boolean;
  label: string;
  reason?: string;
}

/** Whether the user may quote a post, and what to say of it. Nothing where servers know no quotes. */
export function getQuoteOffer(post: StoredStatus, { isOwn, isOpen }: PostFacts): QuoteOffer | undefined {
  if (!supportsNativeQuote()) return undefined;
  const label = t("Quote");
  if (!isOpen && !isOwn) return { isAllowed: false, label, reason: t("Private posts cannot be quoted") };
  const { quoteApproval } = post as { quoteApproval?: mastodon.v1.QuoteApproval | null };
  const isQuotable = isOpen || post.visibility === "private";
  if (isQuotable && quoteApproval?.currentUser === "automatic") return { isAllowed: true, label };
  if (isQuotable && quoteApproval?.currentUser === "manual") {
    return { isAllowed: true, label: t("Request to quote"), reason: t("Author will manually review") };
  }
  const isForFollowers = [quoteApproval?.automatic?.[0], quoteApproval?.manual?.[0]].some(
    (group) => String(group) === "followers",
  );
  const reason = isForFollowers
    ? t("Only followers can quote this post")
    : t("You are not allowed to quote this post");
  return { isAllowed: false, label, reason };
}
