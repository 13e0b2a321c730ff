/*
 * Shows how many followers, followed people and posts an account has, where the first two open
 * lists of people and the last links to the account's page. The counts are shown shortened, with
 * the exact number as a tooltip.
 */
import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";
import { RichText } from "../../core/i18n/RichText.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { showAccountPeople } from "../people/accountPagers.ts";
import "./accounts.css";

interface AccountMetadataBoxProps {
  account?: mastodon.v1.Account;
  instance?: string;
}

/**
 * Splits a count for RichText: the short text fills the placeholder, and the empty span takes the
 * place of the numbered tag around it, bringing the exact number as its title.
 */
function countParts(count: number): { short: string | number; exact: ComponentChildren } {
  return { short: shortenNumber(count), exact: <span title={String(count)} /> };
}

/** How many people and posts belong to an account. */
export function AccountMetadataBox({ account, instance }: AccountMetadataBoxProps) {
  if (!account) return null;
  const { followersCount, followingCount, statusesCount, id } = account;
  // The full count goes into the template as well, because it picks the plural form. The short
  // text is passed as both 0 and 1, since the two forms use different placeholders.
  const followers = countParts(followersCount);
  const following = countParts(followingCount);
  const posts = countParts(statusesCount);
  // The link to the posts is "/one.example/a/7" with an instance and "/a/7" without.
  return (
    <div class="account-metadata">
      <button type="button" onClick={() => showAccountPeople("followers", account, instance)}>
        <RichText
          text="{followersCount, plural, one {<0>{0}</0> Follower} other {<1>{1}</1> Followers}}"
          values={{ followersCount, 0: followers.short, 1: followers.short }}
          components={[followers.exact, followers.exact]}
        />
      </button>
      <button
        type="button"
        class="insignificant"
        onClick={() => showAccountPeople("following", account, instance)}
      >
        <RichText
          text="{followingCount, plural, other {<0>{0}</0> Following}}"
          values={{ followingCount, 0: following.short }}
          components={[following.exact]}
        />
      </button>
      <Link class="insignificant" to={`${instance ? `/${instance}` : ""}/a/${id}`}>
        <RichText
          text="{statusesCount, plural, one {<0>{0}</0> Post} other {<1>{1}</1> Posts}}"
          values={{ statusesCount, 0: posts.short, 1: posts.short }}
          components={[posts.exact, posts.exact]}
        />
      </Link>
    </div>
  );
}
