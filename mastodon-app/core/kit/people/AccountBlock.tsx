import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";
import { useErrorBoundary } from "preact/hooks";
import { safeHref } from "../../content/safeHref.ts";
import { t } from "../../i18n/t.ts";
import { states } from "../../state/states.ts";
import { opensElsewhere } from "../../util/opensElsewhere.ts";
import { uncoverPage } from "../../util/uncoverPage.ts";
import { niceDateTime } from "../dates/niceDateTime.ts";
import { Icon } from "../icons/Icon.tsx";
import { isRTL } from "../isRTL.ts";
import { shortenNumber } from "../numbers.ts";
import { AccountFacts } from "./AccountFacts.tsx";
import { AccountRoleTags } from "./AccountRoleTags.tsx";
import { Avatar, type AvatarSize } from "./Avatar.tsx";
import { EmojiText } from "./EmojiText.tsx";
import { readHandle } from "./handle.ts";
import type { Relationship } from "./relationships.ts";
import { shortenName } from "./shortenName.ts";
import "./AccountBlock.css";

type Account = mastodon.v1.Account;

export type BlockAccount = Pick<Account, "id" | "acct" | "username" | "url"> & Partial<Account>;

export interface AccountBlockProps {
  skeleton?: boolean;
  account?: BlockAccount | null;
  avatarSize?: AvatarSize;
  avatarDescription?: string;
  useAvatarStatic?: boolean;
  /** The server that the account was read from */
  instance?: string;
  /** A press leaves the client. */
  external?: boolean;
  /** A press opens the account's page, not its sheet. */
  internal?: boolean;
  onClick?: (event: MouseEvent) => void;
  showActivity?: boolean;
  showStats?: boolean;
  /** The server to name in the handle */
  accountInstance?: string;
  hideDisplayName?: boolean;
  excludeRelationshipAttrs?: readonly string[];
  /** Given without a value while it is still being asked for */
  relationship?: Relationship | null;
}

function Row({ avatar, children }: { avatar: ComponentChildren; children: ComponentChildren }) {
  return (
    <>
      <span class="avatar-container">{avatar}</span>
      <span class="account-block-text">{children}</span>
    </>
  );
}

function AccountActivity({ account: { statusesCount = 0, lastStatusAt } }: { account: BlockAccount }) {
  return (
    <span class="account-block-stats">
      {t("Posts: {0}", [shortenNumber(statusesCount)])}
      {lastStatusAt && (
        <>
          {/* Beside Persian numbers a dot is a nought. */}
          {isRTL() ? "، " : " · "}
          {t("Last active: {date}", { date: niceDateTime(lastStatusAt, { hideTime: true }) })}
        </>
      )}
    </span>
  );
}

/**
 * One account as a row of a list: picture, name, handle, and what else the list wants to tell. One that is damaged says so
 * and leaves the others alone.
 */
export function AccountBlock(props: AccountBlockProps) {
  const { skeleton, account, avatarSize = "xl" } = props;
  const [error] = useErrorBoundary((thrown) => console.error("[account]", thrown));
  if (error) return <span class="account-block">{t("Unable to load account.")}</span>;
  if (skeleton) {
    return (
      <span class="account-block skeleton">
        <Row avatar={<Avatar size={avatarSize} />}>
          <b>████████</b>
          <span class="account-block-acct">██████</span>
        </Row>
      </span>
    );
  }
  // Facts that were asked for belong to one account.
  return account ? <KnownAccount key={account.id} {...props} account={account} /> : null;
}

function KnownAccount({
  account,
  avatarSize = "xl",
  avatarDescription,
  useAvatarStatic = false,
  instance,
  external,
  internal,
  onClick,
  showActivity = false,
  showStats = false,
  accountInstance,
  hideDisplayName = false,
  excludeRelationshipAttrs,
  ...relationshipProps
}: AccountBlockProps & { account: BlockAccount }) {
  const { acct, avatar, avatarStatic, bot, displayName, emojis, id, locked, roles, url, username } = account;
  const { user, domain } = readHandle(acct, accountInstance);

  function handleClick(event: MouseEvent) {
    // Where it is part of a button, the button is what is pressed.
    if (external || (!onClick && opensElsewhere(event))) return;
    event.preventDefault();
    if (onClick) onClick(event);
    else if (internal) {
      location.hash = `/${instance}/a/${id}`;
      uncoverPage();
    } else states.showAccount = { account, instance };
  }

  return (
    <a
      class="account-block"
      href={safeHref(url)}
      target={external ? "_blank" : undefined}
      title={readHandle(acct).title}
      onClick={handleClick}
    >
      <Row
        avatar={
          <Avatar
            url={useAvatarStatic ? avatarStatic : avatar || avatarStatic}
            staticUrl={useAvatarStatic ? undefined : avatarStatic}
            size={avatarSize}
            squircle={bot}
            alt={avatarDescription}
          />
        }
      >
        {!hideDisplayName && (
          <b dir="auto">
            {displayName ? (
              <EmojiText text={shortenName(displayName)} emojis={emojis} resolverURL={url} />
            ) : (
              username
            )}
          </b>
        )}
        <span>
          <span class="account-block-acct bidi-isolate">
            {!domain && "@"}
            {user}
            <wbr />
            {domain}
            {locked && (
              <>
                {" "}
                <Icon icon="lock" size="s" alt={t("Locked")} />
              </>
            )}
          </span>
          <AccountRoleTags roles={roles} accountUrl={url} />
        </span>
        {showActivity && <AccountActivity account={account} />}
        {showStats && (
          <AccountFacts
            account={account}
            instance={instance}
            excludeRelationshipAttrs={excludeRelationshipAttrs}
            {...relationshipProps}
          />
        )}
      </Row>
    </a>
  );
}
