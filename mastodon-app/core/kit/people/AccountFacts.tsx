import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../api/clients.ts";
import { enhanceContent } from "../../content/enhanceContent.ts";
import { unwrapLinks } from "../../content/unwrapLinks.ts";
import { RichText } from "../../i18n/RichText.tsx";
import { t } from "../../i18n/t.ts";
import { states } from "../../state/states.ts";
import { useEntry } from "../../state/useEntry.ts";
import { getCurrentAccountID } from "../../storage/accounts.ts";
import { getDomain } from "../../util/domain.ts";
import { hasDate, niceDateTime } from "../dates/niceDateTime.ts";
import { Icon } from "../icons/Icon.tsx";
import { shortenNumber } from "../numbers.ts";
import type { BlockAccount } from "./AccountBlock.tsx";
import { Avatar } from "./Avatar.tsx";
import { getFamiliarFollowers, type Relationship } from "./relationships.ts";

type Account = mastodon.v1.Account;

interface AccountFactsProps {
  account: BlockAccount;
  instance?: string;
  relationship?: Relationship | null;
  excludeRelationshipAttrs?: readonly string[];
}

const MAX_FAMILIAR = 3;

/** How the user and the account stand to each other, in a word; nothing when they don't. */
function getRelation(relationship: Partial<Relationship>): string | undefined {
  const { following, followedBy, requested } = relationship;
  if (following && followedBy) return t("Mutual");
  if (requested) return t("Requested");
  if (following) return t("Following");
  return followedBy ? t("Follows you") : undefined;
}

/** Followers of the account whom the user follows. Only the user's own server knows them. */
function useFamiliarFollowers({ id, url }: BlockAccount, instance: string | undefined, isWanted: boolean) {
  const [followers, setFollowers] = useState<Account[]>([]);
  const currentId = getCurrentAccountID();
  const isAsked =
    isWanted &&
    Boolean(currentId) &&
    id !== currentId &&
    (instance || getDomain(url)) === clientApi().instance;

  useEffect(() => {
    if (!isAsked) return;
    let isShown = true;
    getFamiliarFollowers(id).then(
      ([answer]) => {
        if (isShown && answer) setFollowers(answer.accounts);
      },
      () => {
        // The row does without.
      },
    );
    return () => {
      isShown = false;
    };
  }, [id, isAsked]);

  return followers;
}

function Followers({ familiar, count }: { familiar: Account[]; count: number }) {
  const short = shortenNumber(count);
  const exact = <span title={String(count)} />;
  return (
    <span class="account-block-followers">
      {familiar.length > 0 && (
        <span class="avatars">
          {familiar.slice(0, MAX_FAMILIAR).map(({ id, avatar, avatarStatic, displayName, acct, bot }) => (
            <Avatar
              key={id}
              url={avatarStatic || avatar}
              size="s"
              alt={`${displayName} @${acct}`}
              squircle={bot}
            />
          ))}
        </span>
      )}
      <span>
        <RichText
          text="{followersCount, plural, one {<0>{0}</0> follower} other {<1>{1}</1> followers}}"
          values={{ followersCount: count, 0: short, 1: short }}
          components={[exact, exact]}
        />
      </span>
    </span>
  );
}

/** What tells one stranger from another: the line under an account in a list of people. */
export function AccountFacts({
  account,
  instance,
  excludeRelationshipAttrs = [],
  ...props
}: AccountFactsProps) {
  const { bot, group, followersCount = 0, fields, emojis, createdAt } = account;
  const newest = useEntry(states.relationships, props.relationship?.id);
  const known = Object.entries(newest ?? props.relationship ?? {});
  const relation = getRelation(
    Object.fromEntries(known.filter(([name]) => !excludeRelationshipAttrs.includes(name))),
  );
  const isAwaited = "relationship" in props && !props.relationship;
  const familiar = useFamiliarFollowers(account, instance, !relation && !isAwaited);
  const hasFollowers = (!relation && familiar.length > 0) || followersCount > 0;
  const verified = fields?.find(({ verifiedAt, value }) => verifiedAt && value);
  const hasFact = bot || group || relation || hasFollowers || verified;

  return (
    <span class="account-block-stats">
      {bot && (
        <span class="tag collapsed">
          <Icon icon="bot" size="s" /> {t("Automated")}
        </span>
      )}
      {group && (
        <span class="tag collapsed">
          <Icon icon="group" size="s" /> {t("Group")}
        </span>
      )}
      {relation && <span class="tag minimal">{relation}</span>}
      {hasFollowers && <Followers familiar={relation ? [] : familiar} count={followersCount} />}
      {verified && (
        <span class="account-block-verified">
          <Icon icon="check-circle" size="s" alt={t("Verified")} />
          <span
            dangerouslySetInnerHTML={{ __html: unwrapLinks(enhanceContent(verified.value, { emojis })) }}
          />
        </span>
      )}
      {!hasFact && hasDate(createdAt) && (
        <span>
          <RichText
            text="Joined <0>{0}</0>"
            values={[niceDateTime(createdAt, { hideTime: true })]}
            components={[<time key="date" dateTime={createdAt} />]}
          />
        </span>
      )}
    </span>
  );
}
