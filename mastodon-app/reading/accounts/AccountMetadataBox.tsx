import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";
import { clientApi } from "../../core/api/clients.ts";
import { Paginator } from "../../core/api/paginator.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { states } from "../../core/state/states.ts";
import "./accounts.css";

const PAGE_SIZE = 80;

/** The kit's type leaves out that people can keep to themselves whom they follow. */
type Account = mastodon.v1.Account & { hideCollections?: boolean | null };

interface AccountMetadataBoxProps {
  account?: Account;
  instance?: string;
}

/** Opens the people around an account, a page at a time. */
function showPeople(kind: "followers" | "following", account: Account, instance?: string): void {
  const { list } = clientApi({ instance }).masto.v1.accounts.$select(account.id)[kind];
  const open = () => new Paginator(list.$raw, { limit: PAGE_SIZE });
  let pages = open();
  const isFollowers = kind === "followers";
  const request = {
    ...(isFollowers && { id: kind }),
    heading: isFollowers ? t("Followers") : t("Following"),
    async fetchAccounts(isFirst?: boolean) {
      if (isFirst) pages = open();
      return pages.next();
    },
    instance,
    blankCopy: account.hideCollections
      ? t("This user has chosen to not make this information available.")
      : undefined,
  };
  // The press that opens the sheet would close it again.
  setTimeout(() => {
    states.showGenericAccounts = request;
  });
}

function countParts(count: number): { short: string | number; exact: ComponentChildren } {
  return { short: shortenNumber(count), exact: <span title={String(count)} /> };
}

/** How many people and posts belong to an account. */
export function AccountMetadataBox({ account, instance }: AccountMetadataBoxProps) {
  if (!account) return null;
  const { followersCount, followingCount, statusesCount, id } = account;
  const followers = countParts(followersCount);
  const following = countParts(followingCount);
  const posts = countParts(statusesCount);
  return (
    <div class="account-metadata">
      <button type="button" onClick={() => showPeople("followers", account, instance)}>
        <RichText
          text="{followersCount, plural, one {<0>{0}</0> Follower} other {<1>{1}</1> Followers}}"
          values={{ followersCount, 0: followers.short, 1: followers.short }}
          components={[followers.exact, followers.exact]}
        />
      </button>
      <button type="button" class="insignificant" onClick={() => showPeople("following", account, instance)}>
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
