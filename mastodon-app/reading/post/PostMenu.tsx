import { ControlledMenu, type ControlledMenuProps, MenuDivider, MenuItem } from "@szhsin/react-menu";
import { useRef } from "preact/hooks";
import { canEditPosts, supportsFeature, supportsNativeQuote } from "../../core/api/features.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { hasTranslator } from "../../core/content/translation/parlonTranslate.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { DirectionalSubMenu } from "../../core/kit/menus/DirectionalSubMenu.tsx";
import { getSafeAreaInsets } from "../../core/kit/menus/getSafeAreaInsets.ts";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { MenuLink } from "../../core/kit/menus/MenuLink.tsx";
import { createMenuContainer } from "../../core/kit/menus/menuContainer.ts";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { CloseRequests } from "../../core/kit/sheets/useCloseWatcher.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { canSpeak, speak } from "../../core/kit/view/speak.ts";
import { VISIBILITY_LABELS } from "../../core/kit/visibility.ts";
import { hasComposer } from "../../core/shell/LazyCompose.tsx";
import { getSheet } from "../../core/start/sheets.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getDomain, parseURL } from "../../core/util/domain.ts";
import { BoostMenu } from "./BoostMenu.tsx";
import {
  type ActedPost,
  createPostActions,
  type PostActions,
  quotesAQuote,
  quotesMe,
} from "./postActions.ts";
import { MANY_PARTICIPANTS, type PostFacts, type QuoteOffer } from "./postFacts.ts";
import { ReplyChoices } from "./ReplyChoices.tsx";
import { type PostSheetName, readQuotePolicy } from "./sheets/PostSheet.tsx";
import { isQuotePolicy, QUOTE_POLICIES } from "./sheets/quotePolicies.ts";
import { statusRoute } from "./statusRoute.ts";
import { statusToText } from "./statusToText.ts";

export interface PostMenuItemsProps {
  post: StoredStatus;
  facts: PostFacts;
  quoteOffer?: QuoteOffer;
  actions: PostActions;
  isLarge: boolean;
  showReactions: boolean;
  canTranslate: boolean;
  isTranslating: boolean;
  /** Shows the translation below the text; without it the post's own page does. */
  translate?: () => void;
  showHistory: () => void;
  openSheet: (name: PostSheetName) => void;
  onStatusLinkClick?: (event: MouseEvent, post: StoredStatus) => void;
}

/** The host and the author's name; what follows matters less. */
function PrettyAddress({ url }: { url: string }) {
  const path = parseURL(url)?.pathname.replace(/\/$/, "") ?? "";
  const [, name, rest = path] = /\/(@[^/]+)(\/.+)$/.exec(path) ?? [];
  return (
    <>
      {getDomain(url)}
      {name && `/${name}`}
      {name && <wbr />}
      <span class="more-insignificant">{rest}</span>
    </>
  );
}

/** Boosts and quotes as one figure: "12+3" */
function countBoosts(post: StoredStatus): string {
  const quotesCount = ("quotesCount" in post && Number(post.quotesCount)) || 0;
  return [post.reblogsCount, quotesCount]
    .filter((count) => count > 0)
    .map((count) => shortenNumber(count))
    .join("+");
}

/** A number stands in the word's place; what it counts is then said by the icon. */
const QuickLabel = ({ icon, word, count }: { icon: string; word: string; count: string | number }) => (
  <>
    <Icon icon={icon} alt={count ? word : undefined} />
    <span>{count || word}</span>
  </>
);

/** Entries that act on the post at once, in one row. */
function QuickActions({ post, facts, quoteOffer, actions }: PostMenuItemsProps) {
  const { repliesCount, favouritesCount, reblogged, favourited, bookmarked } = post;
  const isCrowd = facts.participants > MANY_PARTICIPANTS;
  const showCount = (count: number) => (count > 0 ? shortenNumber(count) : "");
  const reply = (
    <QuickLabel icon="comment" word={isCrowd ? t("Reply…") : t("Reply")} count={showCount(repliesCount)} />
  );
  const boostLabel = quoteOffer?.isAllowed ? t("Boost/Quote…") : t("Boost…");
  return (
    <div class="menu-control-group-horizontal status-menu">
      {hasComposer() &&
        (isCrowd ? (
          <DirectionalSubMenu openTrigger="clickOnly" label={reply}>
            <ReplyChoices facts={facts} actions={actions} />
          </DirectionalSubMenu>
        ) : (
          <MenuItem onClick={({ syntheticEvent }) => actions.reply(syntheticEvent as MouseEvent, "all")}>
            {reply}
          </MenuItem>
        ))}
      <BoostMenu subMenu {...{ post, facts, quoteOffer, actions }}>
        <span class={`menu-reblog${reblogged ? " checked" : ""}`}>
          <QuickLabel icon="rocket" word={reblogged ? t("Unboost") : boostLabel} count={countBoosts(post)} />
        </span>
      </BoostMenu>
      <MenuItem
        className={`menu-favourite${favourited ? " checked" : ""}`}
        onClick={() => actions.toggle("favourited")}
      >
        <QuickLabel
          icon="heart"
          word={favourited ? t("Unlike") : t("Like")}
          count={showCount(favouritesCount)}
        />
      </MenuItem>
      {supportsFeature("@mastodon/post-bookmark") && (
        <MenuItem
          className={`menu-bookmark${bookmarked ? " checked" : ""}`}
          onClick={() => actions.toggle("bookmarked")}
        >
          <Icon icon="bookmark" />
          <span>{bookmarked ? t("Unbookmark") : t("Bookmark")}</span>
        </MenuItem>
      )}
    </div>
  );
}

function describePolicy(post: StoredStatus): string | undefined {
  const policy = readQuotePolicy(post);
  return isQuotePolicy(policy) ? t(QUOTE_POLICIES[policy]) : undefined;
}

/** What only the author may do, or only somebody else. */
function OwnerActions({ post, facts, actions, isLarge, openSheet }: PostMenuItemsProps) {
  const { canInteract, isOwn, mentionsMe } = facts;
  if (!canInteract) return null;
  const { muted, pinned, visibility } = post;
  return (
    <>
      {(isOwn || mentionsMe) && (
        <>
          <MenuDivider />
          <MenuItem onClick={() => void actions.muteConversation()}>
            <Icon icon={muted ? "unmute" : "mute"} />
            <span>{muted ? t("Unmute conversation") : t("Mute conversation")}</span>
          </MenuItem>
        </>
      )}
      {isOwn && visibility !== "direct" && (
        <MenuItem onClick={() => void actions.pin()}>
          <Icon icon={pinned ? "unpin" : "pin"} />
          <span>{pinned ? t("Unpin from profile") : t("Pin to profile")}</span>
        </MenuItem>
      )}
      {isOwn && supportsNativeQuote() && visibility !== "private" && visibility !== "direct" && (
        <MenuItem onClick={() => openSheet("quoteSettings")}>
          <Icon icon="quote" />
          <span>
            {t("Quote settings")}
            <small class="more-insignificant">{describePolicy(post)}</small>
          </span>
        </MenuItem>
      )}
      {isOwn && hasComposer() && canEditPosts() && (
        <MenuItem onClick={actions.edit}>
          <Icon icon="pencil" />
          <span>{t("Edit")}</span>
        </MenuItem>
      )}
      {isOwn && isLarge && (
        <MenuConfirm
          subMenu
          menuItemClassName="danger"
          confirmLabel={
            <>
              <Icon icon="trash" />
              <span>{t("Delete this post?")}</span>
            </>
          }
          onClick={() => void actions.remove()}
        >
          <span class="menu-row">
            <Icon icon="trash" />
            <span>{t("Delete…")}</span>
          </span>
        </MenuConfirm>
      )}
      {!isOwn && isLarge && <MenuDivider />}
      {!isOwn && isLarge && quotesMe(post) && (
        <MenuConfirm
          subMenu
          menuItemClassName="danger"
          confirmLabel={
            <RichText
              text="Remove my post from <0>@{0}</0>'s post?"
              values={[facts.authorName]}
              components={[<bdi />]}
            />
          }
          onClick={() => void actions.removeQuote()}
        >
          <span class="menu-row danger">
            <Icon icon="x" />
            <span>{t("Remove quote…")}</span>
          </span>
        </MenuConfirm>
      )}
      {!isOwn && isLarge && getSheet("ReportModal") && (
        <>
          <MenuItem className="danger" onClick={actions.report}>
            <Icon icon="flag" />
            <span>{t("Report post…")}</span>
          </MenuItem>
        </>
      )}
    </>
  );
}

export function PostMenuItems(props: PostMenuItemsProps) {
  const { post, facts, actions, isLarge, showReactions, showHistory, onStatusLinkClick } = props;
  const { openSheet, isTranslating, translate } = props;
  const canTranslate = props.canTranslate && hasTranslator();
  const { id, url, editedAt, createdAt, visibility, language } = post;
  const { instance, canInteract, isOpen, authorName } = facts;
  const hideInlineQuote = supportsNativeQuote();
  const address = safeHref(url);
  const hasQuickActions = !isLarge && canInteract;

  async function copyText() {
    try {
      await navigator.clipboard.writeText(
        statusToText(post, { hideInlineQuote, instance, htmlTextOpts: { truncateLinks: false } }),
      );
      showToastNotice(t("Post text copied"));
    } catch {
      showToastNotice(t("Unable to copy post text"));
    }
  }

  async function share() {
    try {
      await navigator.share({ url: address });
    } catch (error) {
      // Whoever closes the sheet has changed their mind.
      if (!(error instanceof Error && error.name === "AbortError")) alert(t("Sharing doesn't seem to work."));
    }
  }

  return (
    <>
      {hasQuickActions && <QuickActions {...props} />}
      {(isLarge || showReactions) && getSheet("GenericAccountsSheet") && (
        <MenuItem onClick={actions.showReactions}>
          <Icon icon="react" />
          <span>{t("Boosted/Liked by…")}</span>
        </MenuItem>
      )}
      {(isLarge || showReactions) && hideInlineQuote && (
        <MenuItem onClick={() => openSheet("quotes")}>
          <Icon icon="quote" />
          <span>{t("View Quotes")}</span>
        </MenuItem>
      )}
      {(isLarge || showReactions) && quotesAQuote(post) && (
        <MenuItem onClick={() => openSheet("quoteChain")}>
          <Icon icon="quote2" />
          <span>{t("Unwrap quote chain")}</span>
        </MenuItem>
      )}
      {(canTranslate || canSpeak) && <MenuDivider />}
      {canTranslate &&
        (translate ? (
          <MenuItem disabled={isTranslating} onClick={translate}>
            <Icon icon="translate" />
            <span>{t("Translate")}</span>
          </MenuItem>
        ) : (
          <MenuLink to={`${statusRoute(id, instance)}?translate=1`}>
            <Icon icon="translate" />
            <span>{t("Translate")}</span>
          </MenuLink>
        ))}
      {canSpeak && (
        <MenuItem onClick={() => speak(statusToText(post, { hideInlineQuote }), language)}>
          <Icon icon="speak" />
          <span>{t("Speak")}</span>
        </MenuItem>
      )}
      {isLarge && (
        <MenuItem onClick={() => void copyText()}>
          <Icon icon="clipboard" />
          <span>{t("Copy post text")}</span>
        </MenuItem>
      )}
      <MenuDivider />
      {!isLarge && (
        <MenuLink to={statusRoute(id, instance)} onClick={(event) => onStatusLinkClick?.(event, post)}>
          <Icon icon="arrow-right" />
          <span>
            <RichText
              text="View post by <0>@{0}</0>"
              values={[authorName]}
              components={[<span class="bidi-isolate" />]}
            />
            <small class="more-insignificant">
              {t(VISIBILITY_LABELS[visibility])} • {niceDateTime(createdAt)}
            </small>
          </span>
        </MenuLink>
      )}
      {editedAt && (
        <MenuItem onClick={showHistory}>
          <Icon icon="history" />
          <span>
            {t("Show Edit History")}
            <small class="more-insignificant">
              {t("Edited: {editedDateText}", { editedDateText: niceDateTime(editedAt) })}
            </small>
          </span>
        </MenuItem>
      )}
      {address && (
        <>
          <MenuItem href={address} target="_blank" rel="noopener noreferrer">
            <Icon icon="external" />
            <small class="menu-double-lines should-cloak">
              <PrettyAddress url={address} />
            </small>
          </MenuItem>
          <MenuItem onClick={() => void actions.copyLink()}>
            <Icon icon="link" />
            <span>{t("Copy")}</span>
          </MenuItem>
          {isOpen && navigator.canShare?.({ url: address }) && (
            <MenuItem onClick={() => void share()}>
              <Icon icon="share" />
              <span>{t("Share…")}</span>
            </MenuItem>
          )}
        </>
      )}
      {isOpen && isLarge && (
        <MenuItem onClick={() => openSheet("embed")}>
          <Icon icon="code" />
          <span>{t("Embed post")}</span>
        </MenuItem>
      )}
      <OwnerActions {...props} />
    </>
  );
}

type PostMenuProps = Omit<PostMenuItemsProps, "actions"> &
  ActedPost &
  Pick<ControlledMenuProps, "anchorPoint" | "anchorRef" | "onClose" | "align"> & {
    /** A finger still rests on the post. */
    isOpenedByHolding?: boolean;
  };

/** The same entries wherever the menu was asked for: at the pointer, or under a button. */
export function PostMenu({
  anchorPoint,
  anchorRef,
  onClose,
  align,
  isOpenedByHolding,
  ...items
}: PostMenuProps) {
  // The click that comes when the finger lifts means nothing, whatever lies under it by now.
  const isHeld = useRef(isOpenedByHolding);
  const close = () => onClose?.({ reason: "click" });
  return (
    <ControlledMenu
      state="open"
      portal
      anchorPoint={anchorPoint}
      anchorRef={anchorRef}
      align={align}
      direction={anchorPoint ? "right" : "bottom"}
      gap={anchorPoint ? 0 : 4}
      overflow="auto"
      boundingBoxPadding={getSafeAreaInsets()}
      onClose={onClose}
      containerProps={createMenuContainer(close, {
        onPointerDown: () => {
          isHeld.current = false;
        },
        onClickCapture(event: MouseEvent) {
          if (!isHeld.current) return;
          isHeld.current = false;
          event.preventDefault();
          event.stopPropagation();
        },
      })}
    >
      <CloseRequests onRequest={close} />
      <PostMenuItems {...items} actions={createPostActions(items)} />
    </ControlledMenu>
  );
}
