import { supportsFeature } from "../../core/api/features.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { hasDate, niceDateTime, readDate } from "../../core/kit/dates/niceDateTime.ts";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ViewportMenu } from "../../core/kit/menus/ViewportMenu.tsx";
import { EmojiText } from "../../core/kit/people/EmojiText.tsx";
import { VISIBILITY_ICONS, VISIBILITY_LABELS } from "../../core/kit/visibility.ts";
import { hasComposer } from "../../core/shell/LazyCompose.tsx";
import { BoostMenu } from "./BoostMenu.tsx";
import { type ActedPost, createPostActions } from "./postActions.ts";
import { getQuotesCount, MANY_PARTICIPANTS, type QuoteOffer } from "./postFacts.ts";
import { usePostMenu } from "./postMenuState.ts";
import { ReplyChoices } from "./ReplyChoices.tsx";
import { StatusButton } from "./StatusButton.tsx";

const RECENT_MS = 86_400_000;

interface Reaction {
  name: string;
  count: number;
  me?: boolean;
  url?: string;
  staticUrl?: string;
}

export interface LargeFooterProps extends ActedPost {
  quoteOffer?: QuoteOffer;
}

function DateLine({ post }: Pick<LargeFooterProps, "post">) {
  const { showHistory } = usePostMenu();
  const { _deleted, visibility, createdAt, editedAt, url } = post;
  if (_deleted) return <div class="extra-meta">{t("Deleted")}</div>;
  const date = readDate(createdAt);
  const isRecent = Date.now() - date.getTime() < RECENT_MS;
  return (
    <div class="extra-meta">
      <Icon icon={VISIBILITY_ICONS[visibility]} size="s" /> <span>{t(VISIBILITY_LABELS[visibility])}</span>
      {hasDate(createdAt) && (
        <>
          {" • "}
          <a href={safeHref(url)} target="_blank" rel="noopener noreferrer">
            {isRecent && (
              <>
                <RelativeTime datetime={createdAt} /> ‒{" "}
              </>
            )}
            <time dateTime={date.toISOString()} title={date.toLocaleString()}>
              {niceDateTime(createdAt)}
            </time>
          </a>
        </>
      )}
      {editedAt && (
        <>
          {" • "}
          <button type="button" class="text-link edited" onClick={showHistory}>
            <Icon icon="pencil" size="s" title={t("Edited")} /> {niceDateTime(editedAt)}
          </button>
        </>
      )}
    </div>
  );
}

/** Date, reactions and actions under a post that is read by itself. */
export function LargeFooter(props: LargeFooterProps) {
  const { post, facts, quoteOffer } = props;
  const { openUnder } = usePostMenu();
  const actions = createPostActions(props);
  const { reblogged, favourited, bookmarked, _deleted, emojis } = post;
  const { emojiReactions = [] } = post as { emojiReactions?: Reaction[] };
  const quotesCount = getQuotesCount(post);
  const isCrowd = facts.participants > MANY_PARTICIPANTS;
  const boostTitle = quoteOffer?.isAllowed ? t("Boost/Quote…") : t("Boost…");
  const reply = (
    <StatusButton
      icon="comment"
      class="reply-button"
      title={t("Reply")}
      alt={t("Comments")}
      count={post.repliesCount}
      onClick={isCrowd ? undefined : (event) => actions.reply(event)}
    />
  );
  return (
    <>
      <DateLine post={post} />
      {emojiReactions.length > 0 && (
        <div class="emoji-reactions">
          {emojiReactions.map(({ name, count, me, url, staticUrl }) => (
            <span key={name} class={`emoji-reaction tag${me ? "" : " insignificant"}`}>
              {url ? (
                <img src={staticUrl || url} alt={name} height={16} />
              ) : (
                <EmojiText text={name} emojis={emojis} />
              )}{" "}
              {count}
            </span>
          ))}
        </div>
      )}
      <div class={`actions${_deleted ? " disabled" : ""}`} inert={Boolean(_deleted)}>
        {hasComposer() &&
          (isCrowd ? (
            <ViewportMenu menuButton={reply}>
              <ReplyChoices facts={facts} actions={actions} />
            </ViewportMenu>
          ) : (
            reply
          ))}
        <BoostMenu {...{ post, facts, quoteOffer, actions }}>
          <StatusButton
            icon={quotesCount > 0 && !post.reblogsCount ? "quote" : "rocket"}
            class="reblog-button"
            title={[boostTitle, t("Unboost")]}
            alt={[t("Boost"), t("Boosted")]}
            checked={Boolean(reblogged)}
            count={post.reblogsCount}
            extraCount={quotesCount}
            disabled={!facts.canBoost && !quoteOffer?.isAllowed}
          />
        </BoostMenu>
        <StatusButton
          icon="heart"
          class="favourite-button"
          title={[t("Like"), t("Unlike")]}
          alt={[t("Like"), t("Liked")]}
          checked={Boolean(favourited)}
          count={post.favouritesCount}
          onClick={() => actions.toggle("favourited")}
        />
        {supportsFeature("@mastodon/post-bookmark") && (
          <StatusButton
            icon="bookmark"
            class="bookmark-button"
            title={[t("Bookmark"), t("Unbookmark")]}
            alt={[t("Bookmark"), t("Bookmarked")]}
            checked={Boolean(bookmarked)}
            onClick={() => actions.toggle("bookmarked")}
          />
        )}
        <StatusButton
          icon="more"
          title={t("More")}
          alt={t("More")}
          onClick={({ currentTarget }) => openUnder(currentTarget as HTMLElement)}
        />
      </div>
    </>
  );
}
