import type { mastodon } from "masto";
import { clientApi } from "../../api/clients.ts";
import { safeHref } from "../../content/safeHref.ts";
import { states } from "../../state/states.ts";
import { AccountRoleTags } from "./AccountRoleTags.tsx";
import { Avatar } from "./Avatar.tsx";
import { EmojiText } from "./EmojiText.tsx";
import { readHandle } from "./handle.ts";
import { isNameLikeHandle } from "./isNameLikeHandle.ts";
import { shortenName } from "./shortenName.ts";
import "./NameText.css";

export type NamedAccount = Pick<mastodon.v1.Account, "acct" | "id" | "url" | "username" | "displayName"> &
  Partial<Pick<mastodon.v1.Account, "avatar" | "avatarStatic" | "emojis" | "bot" | "roles">>;

export interface NameTextProps {
  account?: NamedAccount | null;
  /** The server that the account was read from; the user's own unless given */
  instance?: string;
  showAvatar?: boolean;
  showAcct?: boolean;
  /** Only the user name */
  short?: boolean;
  /** A press leaves the client. */
  external?: boolean;
  onClick?: (event: MouseEvent) => void;
}

/** The name of an account. A press opens its sheet, one with Ctrl or the middle button its page in a new window. */
export function NameText({
  account,
  instance,
  showAvatar,
  showAcct,
  short,
  external,
  onClick,
}: NameTextProps) {
  if (!account) return null;
  const { acct, id, url, username, emojis, bot, roles } = account;
  const displayName = shortenName(account.displayName);
  const { user, domain, title } = readHandle(acct);

  const handleClick = (event: MouseEvent) => {
    // The right button opens the browser's own menu.
    if (external || event.shiftKey || event.button > 1) return;
    event.preventDefault();
    event.stopPropagation();
    if (onClick) return onClick(event);
    const server = instance ?? clientApi().instance;
    if (event.metaKey || event.ctrlKey || event.button === 1) window.open(`#/${server}/a/${id}`, "_blank");
    else states.showAccount = { account, instance: server };
  };

  const classes = ["name-text", showAcct && "show-acct", short && "short"];
  return (
    <a
      class={classes.filter(Boolean).join(" ")}
      href={safeHref(url)}
      target={external ? "_blank" : undefined}
      title={displayName ? `${displayName} (${title})` : title}
      onClick={handleClick}
      onAuxClick={handleClick}
    >
      {showAvatar && (
        <>
          <Avatar url={account.avatarStatic || account.avatar} squircle={bot} />{" "}
        </>
      )}
      {displayName && !short ? (
        <>
          <b dir="auto">
            <EmojiText text={displayName} emojis={emojis} resolverURL={url} staticEmoji />
          </b>
          {!showAcct && !isNameLikeHandle(account) && (
            <>
              {" "}
              <i class="bidi-isolate">@{username}</i>
              <AccountRoleTags roles={roles} accountId={id} hideSelf />
            </>
          )}
        </>
      ) : short ? (
        <i>{username}</i>
      ) : (
        <b>{username}</b>
      )}
      {showAcct && (
        <>
          <br />
          <i class="bidi-isolate">
            {!domain && "@"}
            {user}
            {domain && <span class="ib">{domain}</span>}
          </i>
          <AccountRoleTags roles={roles} accountUrl={url} />
        </>
      )}
    </a>
  );
}
