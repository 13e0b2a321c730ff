import type { mastodon } from "masto";
import type { ComponentChildren, VNode } from "preact";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { hasDate, niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import { showAccountPeople } from "./accountPagers.ts";

interface AccountCountsProps {
  info: mastodon.v1.Account;
  instance: string;
  /** Where the counts lead; on the account's own page they only open their lists. */
  to?: string;
  /** Followers whom the user knows */
  familiar: readonly mastodon.v1.Account[];
}

interface CountProps {
  to?: string;
  onClick?: () => void;
  children: ComponentChildren;
}

function Count({ to, onClick, children }: CountProps) {
  if (to) {
    return (
      <Link to={to} onClick={(event) => opensElsewhere(event) || onClick?.()}>
        {children}
      </Link>
    );
  }
  return onClick ? (
    <button type="button" onClick={onClick}>
      {children}
    </button>
  ) : (
    <span>{children}</span>
  );
}

function createParts(count: number): { short: string | number; exact: VNode } {
  return { short: shortenNumber(count), exact: <b title={count.toLocaleString(getInterfaceLanguage())} /> };
}

/** How many follow an account, how many it follows, how much it has written, and since when. */
export function AccountCounts({ info, instance, to, familiar }: AccountCountsProps) {
  const { followersCount, followingCount, statusesCount, createdAt } = info;
  const followers = createParts(followersCount);
  const following = createParts(followingCount);
  const posts = createParts(statusesCount);
  return (
    <div class="account-counts">
      <Count to={to} onClick={() => showAccountPeople("followers", info, instance)}>
        {familiar.length > 0 && (
          <span class="shazam-container-horizontal avatars">
            {familiar.map(({ id, avatarStatic, displayName, acct, bot }) => (
              <Avatar key={id} url={avatarStatic} size="s" alt={`${displayName} @${acct}`} squircle={bot} />
            ))}
          </span>
        )}
        <span>
          <RichText
            text="{followersCount, plural, one {<0>{0}</0> Follower} other {<1>{1}</1> Followers}}"
            values={{ followersCount, 0: followers.short, 1: followers.short }}
            components={[followers.exact, followers.exact]}
          />
        </span>
      </Count>
      <Count to={to} onClick={() => showAccountPeople("following", info, instance)}>
        <span>
          <RichText
            text="{followingCount, plural, other {<0>{0}</0> Following}}"
            values={{ followingCount, 0: following.short }}
            components={[following.exact]}
          />
        </span>
      </Count>
      <Count to={to}>
        <span>
          <RichText
            text="{statusesCount, plural, one {<0>{0}</0> Post} other {<1>{1}</1> Posts}}"
            values={{ statusesCount, 0: posts.short, 1: posts.short }}
            components={[posts.exact, posts.exact]}
          />
        </span>
      </Count>
      {hasDate(createdAt) && (
        <span class="insignificant">
          <RichText
            text="Joined <0>{0}</0>"
            values={[niceDateTime(createdAt, { hideTime: true })]}
            components={[<time key="date" dateTime={createdAt} />]}
          />
        </span>
      )}
    </div>
  );
}
