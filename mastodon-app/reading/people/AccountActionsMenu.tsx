import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { supportsSearchFromMe } from "../../core/api/supportsSearchFromMe.ts";
import { getVisibleTextLength } from "../../core/content/getVisibleTextLength.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { hasTranslator } from "../../core/content/translation/parlonTranslate.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { MenuLink } from "../../core/kit/menus/MenuLink.tsx";
import { ViewportMenu } from "../../core/kit/menus/ViewportMenu.tsx";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { canShareAddress, shareAddress } from "../../core/kit/shareAddress.ts";
import { copyText } from "../../core/kit/toasts/copyText.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { showCompose } from "../../core/shell/openComposer.ts";
import { supportsCollections } from "../../core/state/lists.ts";
import { states } from "../../core/state/states.ts";
import { toUnicode } from "../../core/util/domain.ts";
import { getHandle } from "../accounts/accountPosts.ts";
import { BarringItems } from "./BarringItems.tsx";
import { PrettyAddress } from "./PrettyAddress.tsx";
import { showAccountCode } from "./showAccountCode.ts";
import type { RelatedAccount } from "./useRelatedAccount.ts";

export interface AccountActionsMenuProps {
  info: mastodon.v1.Account;
  instance: string;
  related: RelatedAccount;
  canShowEndorsements: boolean;
  /** Also for accounts that are not the user's own */
  showEndorsements: boolean;
  onShowEndorsements: () => void;
  onOpen: (sheet: "bio" | "lists" | "note") => void;
}

const handle = <span class="bidi-isolate" />;

/** Everything one can do to an account. */
export function AccountActionsMenu(props: AccountActionsMenuProps) {
  const { related } = props;
  const { account, relationship, state } = related;
  const [lists, setLists] = useState<readonly mastodon.v1.List[]>([]);
  const { authenticated, instance: ownInstance } = clientApi();
  const [canSearchOwn, setCanSearchOwn] = useState(false);
  useEffect(() => {
    // Before the menu opens: its items must not move under the finger.
    if (authenticated) supportsSearchFromMe(ownInstance).then(setCanSearchOwn, () => {});
  }, []);

  function handleOpen() {
    if (!relationship?.following || !account) return;
    clientApi()
      .masto.v1.accounts.$select(account.id)
      .lists.list()
      .then(setLists, () => {});
  }

  return (
    <ViewportMenu
      portal={{ target: document.body }}
      align="center"
      position="anchor"
      overflow="auto"
      onMenuChange={({ open }) => open && handleOpen()}
      menuButton={
        <button type="button" class="icon-btn" disabled={state === "loading"}>
          <Icon icon="more" size="l" alt={t("More")} />
        </button>
      }
    >
      {authenticated && !related.isSelf ? (
        <OthersItems {...props} lists={lists} canSearchOwn={canSearchOwn} />
      ) : (
        <OwnItems {...props} canSearchOwn={canSearchOwn} />
      )}
      <AddressItems info={props.info} instance={props.instance} />
      {relationship && account && (
        <>
          <MenuDivider />
          <BarringItems
            username={props.info.username}
            account={account}
            relationship={relationship}
            related={related}
          />
        </>
      )}
    </ViewportMenu>
  );
}

function CollectionsLink({ info, instance }: Pick<AccountActionsMenuProps, "info" | "instance">) {
  if (!supportsCollections()) return null;
  return (
    <MenuLink to={`/${instance}/a/${info.id}/c`}>
      <Icon icon="collections" /> <span>{t("Show collections")}</span>
    </MenuLink>
  );
}

function EndorsementsItem({ onShowEndorsements }: Pick<AccountActionsMenuProps, "onShowEndorsements">) {
  return (
    <MenuItem onClick={onShowEndorsements}>
      <Icon icon="endorsement" /> <span>{t("Show featured profiles")}</span>
    </MenuItem>
  );
}

type OwnItemsProps = AccountActionsMenuProps & { canSearchOwn: boolean };

function OwnItems({ canSearchOwn, canShowEndorsements, ...props }: OwnItemsProps) {
  const isSearched = props.related.isSelf && canSearchOwn;
  return (
    <>
      {isSearched && (
        <MenuItem onClick={() => (states.showSearchCommand = { query: "from:me " })}>
          <Icon icon="search" /> <span>{t("Search my posts")}</span>
        </MenuItem>
      )}
      {canShowEndorsements && <EndorsementsItem {...props} />}
      <CollectionsLink {...props} />
      {(isSearched || canShowEndorsements) && <MenuDivider />}
    </>
  );
}

type OthersItemsProps = OwnItemsProps & { lists: readonly mastodon.v1.List[] };

function OthersItems({ info, instance, related, lists, canSearchOwn, onOpen, ...props }: OthersItemsProps) {
  const { account, relationship } = related;
  const { username } = info;
  // An account that the user's server doesn't know is still named there by its full handle.
  const acct = account?.acct ?? getHandle(info, instance);
  return (
    <>
      <MenuItem onClick={() => showCompose({ draftStatus: { status: `@${acct} ` } })}>
        <Icon icon="at" />{" "}
        <span>
          <RichText text="Mention <0>@{username}</0>" values={{ username }} components={[handle]} />
        </span>
      </MenuItem>
      {canSearchOwn && (
        <MenuItem onClick={() => (states.showSearchCommand = { query: `from:${acct} ` })}>
          <Icon icon="search" />{" "}
          <span>
            <RichText text="Search <0>@{username}</0>'s posts" values={{ username }} components={[handle]} />
          </span>
        </MenuItem>
      )}
      {hasTranslator() && (getVisibleTextLength(info.note) > 0 || Boolean(info.fields?.length)) && (
        <MenuItem onClick={() => onOpen("bio")}>
          <Icon icon="translate" /> <span>{t("Translate bio")}</span>
        </MenuItem>
      )}
      {account && supportsFeature("@mastodon/profile-private-note") && (
        <MenuItem onClick={() => onOpen("note")}>
          <Icon icon="pencil" /> <span>{relationship?.note ? t("Edit notes") : t("Add notes")}</span>
        </MenuItem>
      )}
      {account && relationship?.following && (
        <FollowingItems username={username} account={account} relationship={relationship} related={related} />
      )}
      {props.showEndorsements && props.canShowEndorsements && <EndorsementsItem {...props} />}
      <CollectionsLink info={info} instance={instance} />
      {relationship?.following && (
        <MenuItem onClick={() => onOpen("lists")}>
          <Icon icon="list" />{" "}
          {lists.length > 0 ? (
            <>
              <small class="menu-double-lines">
                {t("Add/Remove from Lists")}
                <br />
                <span class="more-insignificant">{lists.map(({ title }) => title).join(", ")}</span>
              </small>
              <small class="more-insignificant">{lists.length}</small>
            </>
          ) : (
            <span>{t("Add/Remove from Lists")}</span>
          )}
        </MenuItem>
      )}
      <MenuDivider />
    </>
  );
}

interface ChangeItemsProps {
  /** On the user's own server */
  account: mastodon.v1.Account;
  relationship: Relationship;
  related: RelatedAccount;
}

/** What the user sees of somebody whom they follow. */
function FollowingItems({
  username,
  account,
  relationship,
  related,
}: ChangeItemsProps & { username: string }) {
  const requests = clientApi().masto.v1.accounts.$select(account.id);
  const { notifying, showingReblogs, endorsed } = relationship;

  async function toggleNotifications() {
    const answer = await related.change(async () => requests.follow({ notify: !notifying }));
    if (!answer) return;
    showToastNotice(
      answer.notifying
        ? t("Notifications enabled for @{username}'s posts.", { username })
        : t(" Notifications disabled for @{username}'s posts.", { username }),
    );
  }

  async function toggleBoosts() {
    const answer = await related.change(async () => requests.follow({ reblogs: !showingReblogs }));
    if (!answer) return;
    showToastNotice(
      answer.showingReblogs
        ? t("Boosts from @{username} enabled.", { username })
        : t("Boosts from @{username} disabled.", { username }),
    );
  }

  async function toggleEndorsement() {
    const failed = endorsed
      ? t("Unable to unfeature @{username} on your profile.", { username })
      : t("Unable to feature @{username} on your profile.", { username });
    const answer = await related.change(
      async () => (endorsed ? requests.unpin() : requests.pin()),
      () => showToastNotice(failed),
    );
    if (!answer) return;
    showToastNotice(
      endorsed
        ? t("@{username} is no longer featured on your profile.", { username })
        : t("@{username} is now featured on your profile.", { username }),
    );
  }

  return (
    <>
      <MenuItem onClick={() => void toggleNotifications()}>
        <Icon icon="notification" />{" "}
        <span>{notifying ? t("Disable notifications") : t("Enable notifications")}</span>
      </MenuItem>
      <MenuItem onClick={() => void toggleBoosts()}>
        <Icon icon="rocket" /> <span>{showingReblogs ? t("Disable boosts") : t("Enable boosts")}</span>
      </MenuItem>
      {supportsFeature("@mastodon/endorsements") && (
        <MenuItem onClick={() => void toggleEndorsement()}>
          <Icon icon="endorsement" />{" "}
          <span>{endorsed ? t("Don't feature on profile") : t("Feature on profile")}</span>
        </MenuItem>
      )}
    </>
  );
}

/** Where the account is to be found, for everybody. */
function AddressItems({ info, instance }: Pick<AccountActionsMenuProps, "info" | "instance">) {
  const { url } = info;
  const fullHandle = `@${toUnicode(getHandle(info, instance))}`;
  const share = () => shareAddress(url).catch(() => alert(t("Sharing doesn't seem to work.")));
  return (
    <>
      <MenuItem
        onClick={() =>
          void copyText(fullHandle, { done: t("Handle copied"), failed: t("Unable to copy handle") })
        }
      >
        <Icon icon="copy" />{" "}
        <small class="menu-double-lines">
          {t("Copy handle")}
          <br />
          <span class="more-insignificant bidi-isolate">{fullHandle}</span>
        </small>
      </MenuItem>
      {safeHref(url) && (
        <>
          <MenuItem href={safeHref(url)} target="_blank" rel="noopener">
            <Icon icon="external" />{" "}
            <small class="menu-double-lines">
              <PrettyAddress url={url} />
            </small>
          </MenuItem>
          <div class="menu-horizontal">
            <MenuItem
              onClick={() => void copyText(url, { done: t("Link copied"), failed: t("Unable to copy link") })}
            >
              <Icon icon="link" /> <span>{t("Copy")}</span>
            </MenuItem>
            {canShareAddress(url) && (
              <MenuItem onClick={() => void share()}>
                <Icon icon="share" /> <span>{t("Share…")}</span>
              </MenuItem>
            )}
          </div>
          <MenuItem onClick={() => showAccountCode(info, instance)}>
            <Icon icon="qrcode" /> <span>{t("QR code")}</span>
          </MenuItem>
        </>
      )}
    </>
  );
}
