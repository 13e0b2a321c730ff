import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getVisibleTextLength } from "../../core/content/getVisibleTextLength.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { giveFocusBack } from "../../core/kit/menus/menuContainer.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { readHandle } from "../../core/kit/people/handle.ts";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { useLongPress } from "../../core/kit/useLongPress.ts";
import { LazyRender } from "../../core/kit/view/LazyRender.tsx";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { ActionsBar, EditHistoryModal, LargeFooter, PostKeys, PostMenu, PostSheet } from "./lateParts.tsx";
import { PostBody } from "./PostBody.tsx";
import { PostTime } from "./PostTime.tsx";
import { getPostFacts, getQuoteOffer } from "./postFacts.ts";
import type { StatusViewProps } from "./StatusView.tsx";
import type { PostSheetName } from "./sheets/PostSheet.tsx";
import { ThreadBadge } from "./ThreadBadge.tsx";
import { usePostLanguage } from "./usePostLanguage.ts";
import { useRepliedAccount } from "./useRepliedAccount.ts";

const WEIGHT_UNIT = 140;
const QUESTION = /[?？﹖❓❔⁇⁈⁉¿‽؟]/u;
const LONGEST_QUESTION = 280;

export interface PostArticleProps extends StatusViewProps {
  post: StoredStatus;
  /** The post as it is now, when an earlier version of it is shown */
  current: StoredStatus;
  instance: string;
  blurred?: string;
  keepStored: () => void;
}

type Anchor = { point: { x: number; y: number }; isHeld?: boolean } | { element: HTMLElement };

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

/** A link to the outside keeps the platform's own menu, and so does selected text. */
function wantsPlatformMenu({ target, metaKey }: MouseEvent): boolean {
  const link = target instanceof Element ? target.closest("a") : null;
  const isOutside = Boolean(link && !link.getAttribute("href")?.startsWith("#"));
  const selection = getSelection();
  const isSelected = Boolean(
    selection?.toString() && target instanceof Node && selection.containsNode(target, true),
  );
  return metaKey || isOutside || isSelected;
}

export function PostArticle(props: PostArticleProps) {
  const {
    post,
    current,
    instance,
    size = "m",
    readOnly,
    previewMode,
    quoted,
    withinContext,
    keepStored,
    quoteDomain,
  } = props;
  const { account, visibility } = post;
  const ref = useRef<HTMLDivElement>(null);
  const key = statusKey(post.id, instance) ?? "";
  const threadNumber = useEntry(states.statusThreadNumber, key);
  const repliedTo = useRepliedAccount(post, instance, withinContext);
  const [anchor, setAnchor] = useState<Anchor>();
  const [hasHistory, setHasHistory] = useState(false);
  const [sheet, setSheet] = useState<PostSheetName>();
  const [isTranslating, setIsTranslating] = useState(Boolean(props.forceTranslate));
  const isLarge = size === "l";
  const language = usePostLanguage(post, !readOnly && !previewMode && (!withinContext || isLarge));

  const facts = getPostFacts(post, instance);
  const quoteOffer = getQuoteOffer(post, facts);
  const acted = { post, current, facts, quoteOffer, hasToasts: !isLarge, keepStored };
  const isSelfThread = Boolean(
    threadNumber || (post.inReplyToAccountId && post.inReplyToAccountId === account.id),
  );
  // Most replies begin with the name of whom they answer.
  const isAnswerNamed = !post.spoilerText && post.mentions?.some(({ id }) => id === post.inReplyToAccountId);
  const hasMenu = props.allowContextMenu ?? (!isLarge && !previewMode && !post._deleted && !quoted);

  useEffect(() => {
    if (props.forceTranslate) setIsTranslating(true);
  }, [props.forceTranslate]);
  const press = useLongPress((event) => {
    if (hasMenu && !wantsPlatformMenu(event)) {
      setAnchor({ point: { x: event.clientX, y: event.clientY }, isHeld: true });
    }
  });

  function openMenu(event: MouseEvent) {
    if (!hasMenu || wantsPlatformMenu(event)) return;
    event.preventDefault();
    event.stopPropagation();
    const isHeld = event instanceof PointerEvent && event.pointerType === "touch";
    setAnchor({ point: { x: event.clientX, y: event.clientY }, isHeld });
  }

  function closeMenu() {
    const place = ref.current?.parentElement?.closest<HTMLElement>("a, [tabindex]");
    giveFocusBack(anchor && "element" in anchor ? anchor.element : place);
    setAnchor(undefined);
  }

  const isQuestion = !withinContext && isAnsweredQuestion(post, isSelfThread);
  const hasReplyCount = Boolean(post.repliesCount && (props.showCommentCount || isQuestion));
  const { showQuoteCount } = props;
  const quotesCount = ("quotesCount" in post && Number(post.quotesCount)) || 0;
  const hasQuoteCount =
    typeof showQuoteCount === "function" ? showQuoteCount(quotesCount) : showQuoteCount && quotesCount > 0;
  const weight =
    Math.round(((post.spoilerText?.length ?? 0) + getVisibleTextLength(post.content)) / WEIGHT_UNIT) || 1;
  const hasWeight = props.contentTextWeight;
  const marks = [
    post.reblogged && ({ icon: "rocket", text: t("Boosted"), kind: "reblog" } as const),
    post.favourited && ({ icon: "heart", text: t("Liked"), kind: "favourite" } as const),
    post.bookmarked && ({ icon: "bookmark", text: t("Bookmarked"), kind: "bookmark" } as const),
    post._pinned && ({ icon: "pin", text: t("Pinned"), kind: "pin" } as const),
  ].filter((mark) => Boolean(mark)) as { icon: string; text: string; kind: string }[];

  const classes = [
    "status",
    !withinContext && post.inReplyToId && repliedTo && "status-reply-to",
    post.quote && "status-quote",
    `visibility-${visibility}`,
    post._pinned && "status-pinned",
    SIZES[size],
    post._deleted && "status-deleted",
    quoted && "status-card",
    props.mediaFirst && Boolean(post.mediaAttachments?.length) && "status-media-first",
    anchor && "status-menu-open",
  ];

  return (
    // Most posts stand in a link, which takes no name from an article or a header in it.
    // biome-ignore lint/a11y/noStaticElementInteractions: what the menu offers is there for the keyboard too
    <div
      ref={ref}
      role={isLarge ? "article" : undefined}
      data-state-post-id={key}
      tabIndex={-1}
      class={classes.filter(Boolean).join(" ")}
      data-content-text-weight={hasWeight ? weight : undefined}
      style={hasWeight || isLarge ? { "--content-text-weight": weight } : undefined}
      onContextMenu={openMenu}
      {...press}
    >
      {size !== "s" && account.id && (
        <a
          class="status-avatar"
          href={`#/${instance}/a/${account.id}`}
          title={readHandle(account.acct).title}
          onClick={(event) => {
            event.preventDefault();
            event.stopPropagation();
            states.showAccount = { account, instance };
          }}
        >
          <Avatar url={account.avatarStatic || account.avatar} size={44} squircle={account.bot} />
        </a>
      )}
      <div class="container">
        {quoteDomain && <small class="status-card-domain">{quoteDomain}</small>}
        <div class={account.id ? "meta" : "meta no-author"}>
          <span class="meta-name">
            <NameText account={account} instance={instance} showAvatar={size === "s"} showAcct={isLarge} />
          </span>
          {withinContext && isSelfThread && <ThreadBadge index={threadNumber} showIcon={isLarge} />}
          {!isLarge && (
            <>
              {marks.length > 0 && (
                <span class="status-badge">
                  {marks.map(({ icon, text, kind }) => (
                    <Icon key={kind} class={kind} icon={icon} size="s" title={text} />
                  ))}
                </span>
              )}
              <PostTime
                {...props}
                showsReplies={!isQuestion && !isSelfThread && Boolean(props.enableCommentHint)}
                isOpen={Boolean(anchor && "element" in anchor)}
                onOpen={(element) => setAnchor({ element })}
              />
            </>
          )}
        </div>
        <LazyRender id={key} class="status-badges">
          {visibility === "direct" && <span class="status-direct-badge">{t("Private mention")}</span>}
          {!withinContext && isSelfThread && <ThreadBadge index={threadNumber} showIcon showText />}
          {!withinContext && !isSelfThread && repliedTo && !isAnswerNamed && (
            <span class="status-reply-badge">
              <Icon icon="reply" size="s" />{" "}
              <NameText account={repliedTo as StoredStatus["account"]} instance={instance} short />
            </span>
          )}
        </LazyRender>
        <PostBody {...props} size={size} {...{ facts, language, isTranslating }} />
        {!isLarge && (hasReplyCount || hasQuoteCount) && (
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
        )}
        {isLarge && (
          <LargeFooter
            {...acted}
            showHistory={() => setHasHistory(true)}
            onMore={(element) => setAnchor({ element })}
          />
        )}
      </div>
      {props.showActionsBar && !isLarge && !previewMode && !readOnly && !post._deleted && !quoted && (
        <ActionsBar {...acted} isOpen={Boolean(anchor)} onMore={(element) => setAnchor({ element })} />
      )}
      {/* A quoted post stands inside another, whose keys they are. */}
      {!quoted && <PostKeys {...acted} scopeRef={ref} mayAct={!readOnly && !previewMode} />}
      {anchor && (
        <PostMenu
          {...acted}
          isLarge={isLarge}
          showReactions={Boolean(props.showActionsBar)}
          canTranslate={
            !props.mediaFirst && (props.enableTranslate || language.isForeign || !language.language)
          }
          isTranslating={isTranslating}
          translate={props.enableTranslate ? () => setIsTranslating(true) : undefined}
          showHistory={() => setHasHistory(true)}
          openSheet={setSheet}
          onStatusLinkClick={props.onStatusLinkClick}
          onClose={closeMenu}
          align="end"
          {...("point" in anchor
            ? { anchorPoint: anchor.point, isOpenedByHolding: anchor.isHeld }
            : { anchorRef: { current: anchor.element } })}
        />
      )}
      {sheet && (
        <PostSheet name={sheet} {...{ post, instance, keepStored }} onClose={() => setSheet(undefined)} />
      )}
      {hasHistory && (
        <EditHistoryModal
          status={post}
          instance={instance}
          fetchStatusHistory={async () =>
            clientApi({ instance }).masto.v1.statuses.$select(post.id).history.list()
          }
          onClose={() => setHasHistory(false)}
        />
      )}
    </div>
  );
}
