import { useEffect, useRef, useState } from "preact/hooks";
import { getVisibleTextLength } from "../../core/content/getVisibleTextLength.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { readHandle } from "../../core/kit/people/handle.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import { ActionsBar, LargeFooter, PostKeys } from "./lateParts.tsx";
import { PostBody } from "./PostBody.tsx";
import { PostFrame } from "./PostFrame.tsx";
import { PostHead } from "./PostHead.tsx";
import { getPostFacts, getQuoteOffer, getQuotesCount } from "./postFacts.ts";
import type { StatusViewProps } from "./StatusView.tsx";
import { usePostLanguage } from "./usePostLanguage.ts";
import { useRepliedAccount } from "./useRepliedAccount.ts";

const WEIGHT_UNIT = 140;
const QUESTION = /[?？︖❓❔⁇⁈⁉¿‽؟]/u;
const LONGEST_QUESTION = 280;

export interface PostArticleProps extends StatusViewProps {
  post: StoredStatus;
  /** The post as it is now, when an earlier version of it is shown */
  current: StoredStatus;
  instance: string;
  blurred?: string;
  keepStored: () => void;
}

const SIZES = { s: "small", m: "medium", l: "large" } as const;

/** A short question with answers is worth opening. */
function isAnsweredQuestion(post: StoredStatus, isThread: boolean): boolean {
  const { card, poll, sensitive, spoilerText, mediaAttachments, inReplyToId, repliesCount, content } = post;
  if (card || poll || sensitive || spoilerText || mediaAttachments?.length || isThread || inReplyToId)
    return false;
  if (!repliesCount || !QUESTION.test(content ?? "")) return false;
  const length = getVisibleTextLength(content);
  return length > 0 && length <= LONGEST_QUESTION;
}

const getWeight = ({ spoilerText, content }: StoredStatus) =>
  Math.round(((spoilerText?.length ?? 0) + getVisibleTextLength(content)) / WEIGHT_UNIT) || 1;

function AvatarLink({ account, instance }: { account: StoredStatus["account"]; instance: string }) {
  return (
    <a
      class="status-avatar"
      href={`#/${instance}/a/${account.id}`}
      title={readHandle(account.acct).title}
      onClick={(event) => {
        event.stopPropagation();
        if (opensElsewhere(event)) return;
        event.preventDefault();
        states.showAccount = { account, instance };
      }}
    >
      <Avatar url={account.avatarStatic || account.avatar} size={44} squircle={account.bot} />
    </a>
  );
}

interface CommentHintProps extends Pick<StatusViewProps, "showCommentCount" | "showQuoteCount"> {
  post: StoredStatus;
  isQuestion: boolean;
}

/** How many have answered or quoted a post, where that is worth a look */
function CommentHint({ post, isQuestion, showCommentCount, showQuoteCount }: CommentHintProps) {
  const hasReplyCount = Boolean(post.repliesCount && (showCommentCount || isQuestion));
  const quotesCount = getQuotesCount(post);
  const hasQuoteCount =
    typeof showQuoteCount === "function" ? showQuoteCount(quotesCount) : showQuoteCount && quotesCount > 0;
  if (!hasReplyCount && !hasQuoteCount) return null;
  return (
    <div class="content-comment-hint insignificant">
      {hasReplyCount && (
        <>
          <Icon icon="comment2" alt={t("Replies")} /> {post.repliesCount}
        </>
      )}
      {hasQuoteCount && (
        <>
          <Icon icon="quote" alt={t("Quotes")} /> {quotesCount}
        </>
      )}
    </div>
  );
}

export function PostArticle(props: PostArticleProps) {
  const { post, current, instance, size = "m", readOnly, previewMode, quoted, withinContext } = props;
  const { account } = post;
  const isLarge = size === "l";
  const ref = useRef<HTMLDivElement>(null);
  const key = statusKey(post.id, instance) ?? "";
  const threadNumber = useEntry(states.statusThreadNumber, key);
  const repliedTo = useRepliedAccount(post, instance, withinContext);
  const language = usePostLanguage(post, !readOnly && !previewMode && (!withinContext || isLarge));
  const [isTranslating, setIsTranslating] = useState(Boolean(props.forceTranslate));
  useEffect(() => {
    if (props.forceTranslate) setIsTranslating(true);
  }, [props.forceTranslate]);

  const enableTranslate = props.enableTranslate && language.isOffered;

  const facts = getPostFacts(post, instance);
  const quoteOffer = getQuoteOffer(post, facts);
  const acted = { post, current, facts, quoteOffer, hasToasts: !isLarge, keepStored: props.keepStored };
  const isSelfThread = Boolean(
    threadNumber || (post.inReplyToAccountId && post.inReplyToAccountId === account.id),
  );
  const isQuestion = !withinContext && isAnsweredQuestion(post, isSelfThread);
  const isWhole = !isLarge && !previewMode && !post._deleted && !quoted;

  const classes = [
    "status",
    !withinContext && post.inReplyToId && repliedTo && "status-reply-to",
    post.quote && "status-quote",
    `visibility-${post.visibility}`,
    post._pinned && "status-pinned",
    SIZES[size],
    post._deleted && "status-deleted",
    quoted && "status-card",
    props.mediaFirst && Boolean(post.mediaAttachments?.length) && "status-media-first",
  ];

  return (
    <PostFrame
      frameRef={ref}
      postKey={key}
      class={classes.filter(Boolean).join(" ")}
      weight={props.contentTextWeight || isLarge ? getWeight(post) : undefined}
      hasWeight={props.contentTextWeight}
      isLarge={isLarge}
      hasMenu={props.allowContextMenu ?? isWhole}
      acted={acted}
      menu={{
        quoteOffer,
        showReactions: Boolean(props.showActionsBar),
        canTranslate: !props.mediaFirst && (enableTranslate || language.isForeign || !language.language),
        isTranslating,
        translate: props.enableTranslate ? () => setIsTranslating(true) : undefined,
        onStatusLinkClick: props.onStatusLinkClick,
      }}
    >
      {size !== "s" && account.id && <AvatarLink account={account} instance={instance} />}
      <div class="container">
        {props.quoteDomain && <small class="status-card-domain">{props.quoteDomain}</small>}
        <PostHead
          {...props}
          {...{ size, threadNumber, isSelfThread, repliedTo }}
          postKey={key}
          showsReplies={!isQuestion && !isSelfThread && Boolean(props.enableCommentHint)}
        />
        <PostBody {...props} {...{ size, facts, language, isTranslating, enableTranslate }} />
        {isLarge ? <LargeFooter {...acted} /> : <CommentHint {...props} isQuestion={isQuestion} />}
      </div>
      {props.showActionsBar && isWhole && !readOnly && <ActionsBar {...acted} />}
      {/* A quoted post stands inside another, whose keys they are. */}
      {!quoted && <PostKeys {...acted} scopeRef={ref} mayAct={!readOnly && !previewMode} />}
    </PostFrame>
  );
}
