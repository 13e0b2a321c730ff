/*
 * Draws a collection of accounts as one link, with up to five faces, the title and, where known,
 * the creator. The clock decides which members are chosen; their accounts, and the creator's
 * unless it was passed in, are then looked up on the given server, and the markup reads them from
 * the resulting map. Sensitive collections get placeholders in place of faces and no background
 * pictures. The link's address prefers the collection's own page, while an ordinary click changes
 * the location hash and stays in the client.
 */
import type { mastodon } from "masto";
import { safeHref } from "../../content/safeHref.ts";
import { RichText } from "../../i18n/RichText.tsx";
import { t } from "../../i18n/t.ts";
import { opensElsewhere } from "../../util/opensElsewhere.ts";
import { hasDate } from "../dates/niceDateTime.ts";
import { RelativeTime } from "../dates/RelativeTime.tsx";
import { Icon } from "../icons/Icon.tsx";
import { Avatar } from "../people/Avatar.tsx";
import { useMembers } from "./useMembers.ts";
import "./CollectionCard.css";

type Account = mastodon.v1.Account;

/** A list of people that somebody publishes. Servers differ in what they tell of it. */
export type CardCollection = Partial<Omit<mastodon.v1.Collection, "items">> & {
  items?: readonly { accountId?: string | null }[] | null;
  itemsCount?: number;
};

export interface CollectionCardProps {
  collection: CardCollection;
  /** The server that the collection was read from */
  instance?: string;
  creatorAccount?: Account | null;
  size?: "l";
  showMeta?: boolean;
}

const MAX_SHOWN = 5;
const ROTATION_MS = 300_000;

/** Five members; others as the day goes on. */
export function chooseShown<Item>(items: readonly Item[], nowMs: number): readonly Item[] {
  // Short lists keep their order. An empty one must also end here, since the remainder by zero
  // below would be NaN.
  if (items.length <= MAX_SHOWN) return items;
  // The start moves on by one member every five minutes and wraps at the end. With 12 items and
  // nowMs at 2,400,000 it is 8 % 12 = 8, which gives the items at 8, 9, 10, 11 and 0.
  const start = Math.floor(nowMs / ROTATION_MS) % items.length;
  return [...items.slice(start), ...items.slice(0, start)].slice(0, MAX_SHOWN);
}

/**
 * An empty static address also falls through to the ordinary picture, which ?? would not allow.
 */
const getStillPicture = ({ avatarStatic, avatar }: Account) => avatarStatic || avatar;

function Member({ account }: { account: Account | undefined }) {
  // An account that the lookup doesn't hold still takes up its place in the row.
  if (!account) return <span class="avatar-spacer" />;
  const { displayName, username, bot } = account;
  return <Avatar url={getStillPicture(account)} size="l" alt={displayName || username} squircle={bot} />;
}

/** A collection with some of its faces. A press opens its page in the client. */
export function CollectionCard({
  collection,
  instance,
  creatorAccount,
  size,
  showMeta,
}: CollectionCardProps) {
  const { id, name, description, url, language, updatedAt, discoverable, sensitive, accountId } = collection;
  const isDated = hasDate(updatedAt);
  const items = collection.items ?? [];
  // A count of 0 from the server stands; the number of items is used only when neither count is
  // given.
  const count = collection.itemsCount ?? collection.itemCount ?? items.length;
  // An entry without an id becomes an empty string and keeps its position.
  const shown = chooseShown(items, Date.now()).map((item) => item.accountId ?? "");
  // Members and creator share one lookup; a creator that was passed in is not asked for.
  const members = useMembers([...shown, ...(creatorAccount ? [] : [accountId ?? ""])], instance);
  const known = shown.map((memberId) => members.get(memberId)).filter((member) => member !== undefined);
  // With several known members the first and the last fill the background; with one or none the
  // list serves as it is.
  const background = known.length > 1 ? [known[0], known.at(-1)] : known;
  const creator = creatorAccount ?? members.get(accountId ?? "");
  // Id 5 gives "#/c/5", or "#/there.example/c/5" with that instance. Without an id there is no
  // route, and the click is left to the browser.
  const route = id && `#${instance ? `/${instance}` : ""}/c/${id}`;

  function handleClick(event: MouseEvent) {
    if (!route || opensElsewhere(event)) return;
    // Otherwise the browser would also open the href in a new tab, as the link's target asks.
    event.preventDefault();
    location.hash = route;
  }

  return (
    <a
      class={["collection-card", sensitive && "sensitive", size === "l" && "large"].filter(Boolean).join(" ")}
      href={safeHref(url) ?? route}
      target="_blank"
      rel="nofollow noopener"
      lang={language ?? undefined}
      onClick={handleClick}
    >
      {!sensitive && background.length > 0 && (
        <span class="collection-card-bg" aria-hidden="true">
          {background.map(
            (account) =>
              account && (
                <img key={account.id} src={getStillPicture(account)} alt="" decoding="async" loading="lazy" />
              ),
          )}
        </span>
      )}
      {shown.length > 0 && (
        <span class="collection-accounts avatars">
          {shown.map((memberId, position) =>
            sensitive ? (
              <span class="avatar-placeholder" key={memberId}>
                {position === 0 && <Icon icon="alert" />}
              </span>
            ) : (
              <Member key={memberId} account={members.get(memberId)} />
            ),
          )}
          {count > MAX_SHOWN && <span class="account-overflow-count bidi-isolate">+{count - MAX_SHOWN}</span>}
        </span>
      )}
      <span class="meta-container">
        <b class="title" dir="auto">
          {name}
        </b>
        {description && (
          <span class="meta" dir="auto">
            {description}
          </span>
        )}
        {creator && (
          <span class="meta" lang={document.documentElement.lang || undefined}>
            <RichText
              text="Collection by <0>@{username}</0>"
              values={{ username: creator.acct }}
              components={[<span key="name" class="bidi-isolate" />]}
            />
          </span>
        )}
        {showMeta && (isDated || discoverable === false) && (
          <span class="meta">
            {isDated && (
              <RichText
                text="Last updated: <relativeTime/>"
                components={{ relativeTime: <RelativeTime datetime={updatedAt} format="micro" /> }}
              />
            )}
            {isDated && discoverable === false && " · "}
            {discoverable === false && t("Unlisted")}
          </span>
        )}
      </span>
    </a>
  );
}
