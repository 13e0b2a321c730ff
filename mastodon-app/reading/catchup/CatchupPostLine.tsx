/*
 * Draws a post as a single line: who is behind it, a peek at its content, its counts and its age.
 * For a boost, content and counts come from the boosted post, while the date, the filter and the
 * thread mark come from the boost around it. The line is redrawn by its parent only when the
 * post's id or the number of boosters changes, so other changes under the same id don't show.
 * Barring a quoted author still does, since the line listens for that itself.
 */
import { memo } from "preact/compat";
import { supportsNativeQuote } from "../../core/api/features.ts";
import { t } from "../../core/i18n/t.ts";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import type { StoredStatus } from "../../core/state/states.ts";
import { useBarredState } from "../../core/state/useBarredState.ts";
import { getQuotesCount } from "../post/postFacts.ts";
import { CatchupPostPeek } from "./CatchupPostPeek.tsx";
import { type CatchupLine, type CatchupPost, getQuoteId } from "./catchupPosts.ts";

type Account = StoredStatus["account"];

const Face = ({ account: { avatarStatic, avatar, bot } }: { account: Account }) => (
  <Avatar url={avatarStatic || avatar} size="l" squircle={bot} />
);

/**
 * A quote comes in two shapes: one holds the whole quoted post, the other names an account
 * directly. The post's author is preferred, and without either there is no quoted author.
 */
function getQuotedAuthor({ quote }: StoredStatus): Account | undefined {
  const quoted = quote && "quotedStatus" in quote ? quote.quotedStatus?.account : undefined;
  return quoted ?? (quote && "account" in quote ? (quote.account as Account) : undefined);
}

interface AuthorsProps extends Pick<CatchupLine, "post" | "boosters"> {
  quotedAuthor: Account | undefined;
}

/** Who is behind a post: the booster, the one who quotes, or the author. */
function Authors({ post, boosters, quotedAuthor }: AuthorsProps) {
  const { account, reblog } = post;
  if (reblog) {
    return (
      <>
        <Face account={account} />
        {boosters.map((booster) => (
          <Face key={booster.id} account={booster} />
        ))}
        <Icon icon="rocket" /> <NameText account={reblog.account} showAvatar />
      </>
    );
  }
  // A quoted author who is barred arrives here as undefined, so the line falls back to the name of
  // whoever quotes.
  if (!getQuoteId(post) || !quotedAuthor) return <NameText account={account} showAvatar />;
  return (
    <>
      <Face account={account} /> <Icon icon="quote" /> <NameText account={quotedAuthor} showAvatar />
    </>
  );
}

/** For those who hear the line; emoji by their codes would only be in the way. */
const nameAuthors = ({ account, reblog }: CatchupPost): string =>
  [account, reblog?.account]
    .flatMap((person) => person?.displayName?.replace(/:[\w+-]+:/g, "").trim() || person?.username || [])
    .join(", ");

export function CatchupPostStats({ post }: { post: StoredStatus }) {
  const { repliesCount, favouritesCount, reblogsCount } = post;
  // Zeros are dropped before joining: 12 boosts and 3 quotes give "12+3", 12 boosts alone give
  // "12", and with neither the rocket is left out.
  const boosts = [reblogsCount, getQuotesCount(post)].filter((count) => count > 0);
  return (
    <span class="post-stats">
      {repliesCount > 0 && (
        <span>
          <Icon icon="comment2" size="s" alt={t("Replies")} /> {shortenNumber(repliesCount)}
        </span>
      )}
      {favouritesCount > 0 && (
        <span>
          <Icon icon="heart" size="s" alt={t("Likes")} /> {shortenNumber(favouritesCount)}
        </span>
      )}
      {boosts.length > 0 && (
        <span>
          <Icon icon="rocket" size="s" alt={t("Boosts")} /> {boosts.map(shortenNumber).join("+")}
        </span>
      )}
    </span>
  );
}

/**
 * Takes the outer post, not the boosted one. Only the first kind that fits is named, so a boost of
 * a group is "group". Answers to oneself don't count as replies, and a post that is merely blurred
 * isn't marked as filtered, as the peek gets that decision itself.
 */
function describe(post: CatchupPost): string {
  const { account, inReplyToId, inReplyToAccountId, visibility, _filtered, _followedTags } = post;
  return [
    "post-line",
    post.group
      ? "group"
      : post.reblog
        ? "reblog"
        : supportsNativeQuote() && post.quote
          ? "quote"
          : _followedTags?.length && "followed-tags",
    inReplyToId && inReplyToAccountId !== account.id && "reply-to",
    _filtered && _filtered.action !== "blur" && "filtered",
    `visibility-${visibility}`,
  ]
    .filter(Boolean)
    .join(" ");
}

/** A post on one line. */
export const CatchupPostLine = memo(
  ({ post, boosters }: Pick<CatchupLine, "post" | "boosters">) => {
    const shown = post.reblog ?? post;
    const quotedAuthor = getQuotedAuthor(shown);
    // Asked even when nothing is quoted, because hooks have to run in the same order at each
    // drawing.
    const isQuoteBarred = Boolean(useBarredState(quotedAuthor));
    return (
      <div class={describe(post)}>
        <span class="heard">{nameAuthors(post)}: </span>
        {/* The whole line is one link, so the names in it are none. */}
        <span class="post-author" inert>
          <Authors post={post} boosters={boosters} quotedAuthor={isQuoteBarred ? undefined : quotedAuthor} />
        </span>
        <CatchupPostPeek post={shown} filterInfo={post._filtered} isThread={post._thread} />
        <span class="post-meta">
          <CatchupPostStats post={shown} /> <RelativeTime datetime={post.createdAt} format="micro" />
        </span>
      </div>
    );
  },
  (before, after) => before.post.id === after.post.id && before.boosters.length === after.boosters.length,
);
