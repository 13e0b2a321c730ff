/*
 * Draws the part of a post's menu that depends on whose post it is. The facts say whether the user
 * wrote it or is mentioned in it, feature checks and `getSheet` say what can be offered, and the
 * flags of the post choose between an action and its reverse. The entries do no work themselves: a
 * click goes to `actions` or opens a sheet by name. Deleting and removing a quote ask for
 * confirmation first.
 */
import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import { canEditPosts, supportsNativeQuote } from "../../../core/api/features.ts";
import { RichText } from "../../../core/i18n/RichText.tsx";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { MenuConfirm } from "../../../core/kit/menus/MenuConfirm.tsx";
import { hasComposer } from "../../../core/shell/LazyCompose.tsx";
import { getSheet } from "../../../core/start/sheets.ts";
import type { StoredStatus } from "../../../core/state/states.ts";
import { quotesMe } from "../postActions.ts";
import { readQuotePolicy } from "../sheets/PostSheet.tsx";
import { isQuotePolicy, QUOTE_POLICIES } from "../sheets/quotePolicies.ts";
import type { PostMenuItemsProps } from "./PostMenuItems.tsx";

/**
 * Gives the label that stands small beside "Quote settings". A policy that the table has no entry
 * for gives undefined, and the label stays empty.
 */
function describePolicy(post: StoredStatus): string | undefined {
  const policy = readQuotePolicy(post);
  return isQuotePolicy(policy) ? t(QUOTE_POLICIES[policy]) : undefined;
}

/** What only the author may do, or only somebody else. */
export function OwnerActions({ post, facts, actions, isLarge, openSheet }: PostMenuItemsProps) {
  // A mention is enough for muting the conversation; the other entries go by `isOwn`, alone or
  // with further conditions.
  const { canInteract, isOwn, mentionsMe } = facts;
  // This is the gate for the whole group: `pin`, `muteConversation`, `remove` and `removeQuote`
  // don't ask again whether the user may interact, unlike `reply` or `toggle`.
  if (!canInteract) return null;
  // The visibility narrows what the author is offered: an own post marked "private" can be pinned
  // but has no quote settings, and a "direct" one has neither.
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
