/*
 * Draws the row of faces for a notification that several people caused. People works out how many
 * faces fit, how large they are and how many people remain uncounted, and Face draws each one as a
 * link to the account. Whether the group carries _accounts decides what follows the faces: a
 * button that calls onShowAll, or a link to the post.
 */
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { states } from "../../core/state/states.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import { statusRoute } from "../post/statusRoute.ts";
import type { DisplayGroup, TypedAccount } from "./groupNotifications.ts";
import type { NotificationFacts } from "./notificationFacts.ts";

/** How many faces a line shows */
const MAX_GROUP_AVATARS = 30;

interface FaceProps {
  account: TypedAccount;
  size: "l" | "xl" | "xxl";
  /** Whether people did different things */
  isMixed: boolean;
  instance: string;
}

function Face({ account, size, isMixed, instance }: FaceProps) {
  // Without _types the list is empty, so a mixed group shows no deeds for that person.
  const { avatarStatic, avatar, displayName, username, acct, bot, url, _types = [] } = account;
  return (
    <a
      class="notification-face"
      href={safeHref(url)}
      rel="noopener"
      onClick={(event) => {
        // The browser then follows the href itself. Any other click stays in the app and opens the
        // account through the shared state.
        if (opensElsewhere(event)) return;
        event.preventDefault();
        states.showAccount = { account, instance };
      }}
    >
      <Avatar
        url={avatarStatic || avatar}
        size={size}
        alt={`${displayName || username} @${acct}`}
        squircle={bot}
      />
      {isMixed && (
        <span class="notification-deeds">
          {_types.map((type) => (
            <Icon
              key={type}
              icon={type === "favourite" ? "heart" : "rocket"}
              size="s"
              class={type === "favourite" ? "is-like" : "is-boost"}
            />
          ))}
        </span>
      )}
    </a>
  );
}

interface PeopleProps {
  group: DisplayGroup;
  facts: NotificationFacts;
  /** The server that the accounts were read from */
  instance: string;
  onShowAll: () => void;
}

/** The faces of those who did something together, and the way to all of them. */
export function People({ group, facts, instance, onShowAll }: PeopleProps) {
  const { people, type, isRemote, post } = facts;
  // One person alone makes no row.
  if (people.length < 2) return null;
  const isKnown = Boolean(group._accounts);
  // More faces means smaller ones: 10 people get "xxl", 11 to 19 "xl", 20 or more "l". Without
  // _accounts the size stays "xxl".
  const size = !isKnown || people.length <= 10 ? "xxl" : people.length < 20 ? "xl" : "l";
  const shown = isKnown ? people.slice(0, MAX_GROUP_AVATARS) : people;
  // With 42 known local people, 30 are shown and 12 are missing. A remote group counts from the
  // server's total: 50 with 8 faces leaves 42. Without a total the result is negative and no
  // number appears.
  const missing = (isRemote ? (group.notificationsCount ?? 0) : people.length) - shown.length;
  const more = missing > 0 && <span class="bidi-isolate">+{shortenNumber(missing)}</span>;
  // The button stays even when nobody is missing; it then holds just an icon and so needs the
  // label. The link needs both a remainder and a post to lead to.
  return (
    <p class="notification-people">
      {shown.map((account) => (
        <Face
          key={account.id}
          account={account}
          size={size}
          isMixed={type === "favourite+reblog"}
          instance={instance}
        />
      ))}
      {isKnown ? (
        <button
          type="button"
          class="btn plain small"
          aria-label={more ? undefined : t("Accounts")}
          onClick={onShowAll}
        >
          {more} <Icon icon="chevron-down" />
        </button>
      ) : (
        more &&
        post && (
          <Link class="btn plain small" to={statusRoute(post.id, instance)}>
            {more} <Icon icon="chevron-right" />
          </Link>
        )
      )}
    </p>
  );
}
