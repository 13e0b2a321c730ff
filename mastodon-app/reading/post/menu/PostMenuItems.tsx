/*
 * Builds the menu of a post from groups of entries, which all get the same props and pick what
 * they need. `isLarge` divides the menu: a small post starts with the row of quick actions and
 * links to its own page, a large one adds entries such as copying the text or embedding. Clicks go
 * to `actions` or open a sheet by name, while copying the text, speaking and sharing are done
 * here.
 */
import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import { supportsNativeQuote } from "../../../core/api/features.ts";
import { safeHref } from "../../../core/content/safeHref.ts";
import { hasTranslator } from "../../../core/content/translation/parlonTranslate.ts";
import { RichText } from "../../../core/i18n/RichText.tsx";
import { t } from "../../../core/i18n/t.ts";
import { niceDateTime } from "../../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { MenuLink } from "../../../core/kit/menus/MenuLink.tsx";
import { showToastNotice } from "../../../core/kit/toasts/showToastNotice.ts";
import { canSpeak, speak } from "../../../core/kit/view/speak.ts";
import { VISIBILITY_LABELS } from "../../../core/kit/visibility.ts";
import { getSheet } from "../../../core/start/sheets.ts";
import type { StoredStatus } from "../../../core/state/states.ts";
import { getDomain, parseURL } from "../../../core/util/domain.ts";
import { type PostActions, quotesAQuote } from "../postActions.ts";
import type { PostFacts, QuoteOffer } from "../postFacts.ts";
import type { PostSheetName } from "../sheets/PostSheet.tsx";
import { statusRoute } from "../statusRoute.ts";
import { statusToText } from "../statusToText.ts";
import { OwnerActions } from "./OwnerActions.tsx";
import { QuickActions } from "./QuickActions.tsx";

/**
 * `OwnerActions` and `QuickActions` take these props as well, and they are spread on whole, so a
 * new field reaches all the groups without further work.
 */
export interface PostMenuItemsProps {
  post: StoredStatus;
  facts: PostFacts;
  /**
   * Decides the wording of the boost entry in the quick actions; without an offer it speaks of
   * boosting alone.
   */
  quoteOffer?: QuoteOffer;
  actions: PostActions;
  isLarge: boolean;
  /**
   * A small post lists the responses only with this; a large one does so anyway.
   */
  showReactions: boolean;
  canTranslate: boolean;
  /**
   * Locks the entry while a translation is under way, but only the one that calls `translate`; the
   * link stays usable.
   */
  isTranslating: boolean;
  /** Shows the translation below the text; without it the post's own page does. */
  translate?: () => void;
  showHistory: () => void;
  openSheet: (name: PostSheetName) => void;
  /**
   * Gets the click on the link to the post's page, which a large post doesn't have.
   */
  onStatusLinkClick?: (event: MouseEvent, post: StoredStatus) => void;
}

/** Everything that one can do with a post, in the order of the menu */
export function PostMenuItems(props: PostMenuItemsProps) {
  const { isLarge, showReactions, facts } = props;
  return (
    <>
      {!isLarge && facts.canInteract && <QuickActions {...props} />}
      {(isLarge || showReactions) && <ResponseItems {...props} />}
      <WordItems {...props} />
      <MenuDivider />
      <VersionItems {...props} />
      <AddressItems {...props} />
      <OwnerActions {...props} />
    </>
  );
}

/** What others have made of the post */
function ResponseItems({ post, actions, openSheet }: PostMenuItemsProps) {
  // Each entry has a condition of its own. A chain needs two steps: where A quotes B and B quotes
  // C, A's menu has the last entry, while B's doesn't if C quotes nothing.
  return (
    <>
      {getSheet("GenericAccountsSheet") && (
        <MenuItem onClick={actions.showReactions}>
          <Icon icon="react" />
          <span>{t("Boosted/Liked by…")}</span>
        </MenuItem>
      )}
      {supportsNativeQuote() && (
        <MenuItem onClick={() => openSheet("quotes")}>
          <Icon icon="quote" />
          <span>{t("View Quotes")}</span>
        </MenuItem>
      )}
      {quotesAQuote(post) && (
        <MenuItem onClick={() => openSheet("quoteChain")}>
          <Icon icon="quote2" />
          <span>{t("Unwrap quote chain")}</span>
        </MenuItem>
      )}
    </>
  );
}

/** What can be done with its text */
function WordItems({
  post,
  facts: { instance },
  isLarge,
  isTranslating,
  translate,
  ...props
}: PostMenuItemsProps) {
  // The caller's wish isn't enough: without a translator neither the entry nor the link appears.
  const canTranslate = props.canTranslate && hasTranslator();
  const hideInlineQuote = supportsNativeQuote();

  // The clipboard is reached inside the `try`, so a browser that has none ends in the same notice
  // as one that refuses.
  async function copyText() {
    try {
      // Links are asked for in full here, whereas the spoken text leaves this option unset.
      await navigator.clipboard.writeText(
        statusToText(post, { hideInlineQuote, instance, htmlTextOpts: { truncateLinks: false } }),
      );
      showToastNotice(t("Post text copied"));
    } catch {
      showToastNotice(t("Unable to copy post text"));
    }
  }

  return (
    <>
      {(canTranslate || canSpeak) && <MenuDivider />}
      {canTranslate &&
        (translate ? (
          <MenuItem disabled={isTranslating} onClick={translate}>
            <Icon icon="translate" />
            <span>{t("Translate")}</span>
          </MenuItem>
        ) : (
          <MenuLink to={`${statusRoute(post.id, instance)}?translate=1`}>
            <Icon icon="translate" />
            <span>{t("Translate")}</span>
          </MenuLink>
        ))}
      {canSpeak && (
        <MenuItem onClick={() => speak(statusToText(post, { hideInlineQuote }), post.language)}>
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
    </>
  );
}

/** The post's own page, and what it said before */
function VersionItems({ post, facts, isLarge, showHistory, onStatusLinkClick }: PostMenuItemsProps) {
  const { id, editedAt, createdAt, visibility } = post;
  return (
    <>
      {!isLarge && (
        <MenuLink to={statusRoute(id, facts.instance)} onClick={(event) => onStatusLinkClick?.(event, post)}>
          <Icon icon="arrow-right" />
          <span>
            <RichText
              text="View post by <0>@{0}</0>"
              values={[facts.authorName]}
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
    </>
  );
}

/** Where the post is to be found, for everybody */
function AddressItems({ post, facts: { isOpen }, actions, isLarge, openSheet }: PostMenuItemsProps) {
  // Opening, copying and sharing all hang on this address and vanish together without it;
  // embedding goes by `isOpen` and `isLarge` alone.
  const address = safeHref(post.url);

  // Offered only where `canShare` accepts the same address, which leaves out browsers without
  // sharing. The call has to come straight from the click, since browsers demand a user's gesture
  // for it.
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
    </>
  );
}

/** The host and the author's name; what follows matters less. */
function PrettyAddress({ url }: { url: string }) {
  // An address that can't be parsed gives an empty path; a closing slash is cut off so that it
  // doesn't count as a rest.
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
