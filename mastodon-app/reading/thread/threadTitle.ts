import { statusPeek } from "../../core/content/statusPeek.ts";
import { msg, t } from "../../core/i18n/t.ts";
import { splitGraphemes } from "../../core/kit/graphemeInput.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { parseInert } from "../../core/util/parseInert.ts";

export const POST_TITLE = msg("Post", "post.title");

const LONGEST = 64;

/** What the window is called while a post is open: who says what. */
export function describePost(post: StoredStatus | undefined): string {
  const name = parseInert(post?.account.displayName || post?.account.username || "").textContent?.trim();
  const text = post && statusPeek(post);
  if (!name || !text) return t(POST_TITLE);
  return `${name}: "${text.length > LONGEST ? `${splitGraphemes(text).slice(0, LONGEST).join("")}…` : text}"`;
}
