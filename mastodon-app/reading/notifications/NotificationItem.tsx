/*
 * Draws one notification as icons, a sentence, details, people and posts. The facts are worked out
 * once per draw from the group and server and handed to the parts, so that they agree on type,
 * count and post. The outer component catches what the inner one throws and is memoized by the
 * notification's id alone: a parent that passes the same id with other content or props causes no
 * redraw. Posts are read from the store where possible, otherwise from the notification itself.
 */
import { memo } from "preact/compat";
import { useErrorBoundary } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { NOTIFICATION_ICONS } from "../../core/kit/notifications/NOTIFICATION_ICONS.ts";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { passContextMenu, ReadMoreLink } from "../post/ReadMoreLink.tsx";
import { StatusView } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { Details, ServerHTML } from "./Details.tsx";
import type { DisplayGroup } from "./groupNotifications.ts";
import { NOTIFICATION_TEXTS } from "./NOTIFICATION_TEXTS.tsx";
import { getNotificationFacts, isNotificationShown, type NotificationFacts } from "./notificationFacts.ts";
import { People } from "./People.tsx";
import { showPeople } from "./showPeople.ts";
import "./notifications.css";

export interface NotificationItemProps {
  notification: DisplayGroup;
  /** The server that it came from; the user's own unless given */
  instance?: string;
  /** Draws the post as it came, for notifications that aren't kept. */
  isStatic?: boolean;
  /**
   * Turns off the menu handling for a single post's link; the lists of several posts don't receive
   * it.
   */
  disableContextMenu?: boolean;
  /** Of the account that was notified, when that isn't the current one */
  accessToken?: string;
}

/**
 * These have no entry among the texts either, so without this check they would be announced as
 * unknown types.
 */
const NO_SENTENCE = ["mention", "quote", "mention+quote"];

/** One line of what has happened: who did what, with whom, and to which post. A malformed one is left out. */
export const NotificationItem = memo(
  function NotificationItem(props: NotificationItemProps) {
    // A boundary catches errors of the components below it, not of its own body. That is why the
    // line is a separate component: merged into this one, its errors would get past the boundary.
    const [error] = useErrorBoundary((thrown) => console.error("[notifications]", thrown));
    return error ? null : <NotificationLine {...props} />;
  },
  (before, after) => before.notification.id === after.notification.id,
);

function NotificationLine(props: NotificationItemProps) {
  const { notification, isStatic, disableContextMenu, accessToken } = props;
  // Fills in the user's own server when none was given, so everything below works with a definite
  // one.
  const { instance } = clientApi({ instance: props.instance });
  // Hidden notifications stop here, before any facts are gathered.
  if (!isNotificationShown(notification, instance)) return null;
  const { _ids, id, groupKey, _groupKeys, createdAt } = notification;
  const facts = getNotificationFacts(notification, instance);
  const { type } = facts;
  // Shared by the sentence and the people, so both open the same list.
  const showAll = () => showPeople(notification, facts, instance);
  // Runs of characters other than letters, digits and underscores turn into one hyphen for the
  // class: "favourite+reblog" gives "notification-favourite-reblog", "admin.sign_up" gives
  // "notification-admin-sign_up". The icons come from splitting at the plus, so a combined type
  // shows one for each part, with a general icon for parts that have none.
  return (
    <div
      class={`notification notification-${type.replace(/\W+/g, "-")}`}
      data-notification-id={_ids ?? id}
      data-group-key={_groupKeys?.join(" ") || groupKey}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys of the page walk from one to the next
      tabIndex={0}
    >
      <span class="notification-type" title={niceDateTime(createdAt)}>
        {type.split("+").map((one) => (
          <Icon key={one} icon={NOTIFICATION_ICONS[one] ?? "notification"} size="xl" alt={one} />
        ))}
      </span>
      <div class="notification-body">
        {!NO_SENTENCE.includes(type) && (
          <div class="notification-sentence">
            <Sentence group={notification} facts={facts} instance={instance} onShowAll={showAll} />
          </div>
        )}
        <Details group={notification} type={type} instance={instance} accessToken={accessToken} />
        <People group={notification} facts={facts} instance={instance} onShowAll={showAll} />
        <Posts
          posts={notification._statuses ?? []}
          post={facts.post}
          instance={instance}
          isStatic={isStatic}
          disableContextMenu={disableContextMenu}
          isForeign={Boolean(accessToken)}
        />
      </div>
    </div>
  );
}

interface SentenceProps {
  group: DisplayGroup;
  facts: NotificationFacts;
  instance: string;
  onShowAll: () => void;
}

/** Texts of polls differ by whose poll it was. */
function getTextKey({ type, isOwnPost, post }: NotificationFacts): string {
  // Only polls need more than their type. The user's own poll wins even if they voted in it; if
  // neither is known, the general wording remains.
  if (type !== "poll") return type;
  return isOwnPost ? "poll-self" : post?.poll?.voted ? "poll-voted" : "poll";
}

/** A reaction names its picture, or an emoji that the post brings along. */
function findEmoji({ emoji, emojiUrl }: DisplayGroup, post: StoredStatus | undefined) {
  // An address that came with the reaction goes first.
  if (emojiUrl) return emojiUrl;
  // Takes off one colon at each end, so ":wave:" is looked up as "wave". An emoji without a match
  // among the post's own gives undefined and is left to be shown as text.
  const shortcode = emoji?.replace(/^:|:$/g, "");
  return post?.emojis?.find((custom) => custom.shortcode === shortcode);
}

function Sentence({ group, facts, instance, onShowAll }: SentenceProps) {
  const { type, count, postsCount, isReply, people, post } = facts;
  const draw = NOTIFICATION_TEXTS[getTextKey(facts)];
  // For a type without wording the server's own title is used if there is one, and after that a
  // note that names the type.
  if (!draw) {
    const title = group.fallback?.title;
    return title ? (
      <ServerHTML html={title} instance={instance} />
    ) : (
      <>{t("[Unknown notification type: {type}]", { type })}</>
    );
  }
  // The group's own account is preferred; grouped notifications may have only a list of people,
  // whose first is then named.
  const account = group.account ?? people[0];
  const target = group.report?.targetAccount;
  // Gives undefined for a missing account, which texts such as that of an edited post rely on to
  // choose other words.
  const name = (one: typeof account) => one && <NameText account={one} instance={instance} showAvatar />;
  // The subject is a button only when there are several people to list. The text puts its words
  // inside it.
  return (
    <>
      {draw({
        account: name(account),
        count,
        postsCount,
        postType: isReply ? "reply" : "post",
        subject:
          count > 1 ? <button type="button" class="notification-subject" onClick={onShowAll} /> : <b />,
        targetAccount: name(target ?? undefined),
        name: group.event?.targetName,
        year: group.annualReport?.year,
        emoji: group.emoji ?? "",
        emojiURL: findEmoji(group, post),
      })}
    </>
  );
}

interface PostsProps {
  /**
   * Entries may be null, and those are skipped when the list is drawn.
   */
  posts: readonly (StoredStatus | null | undefined)[];
  post: StoredStatus | undefined;
  instance: string;
  isStatic?: boolean;
  disableContextMenu?: boolean;
  /** They came to another account than the one that would act on them. */
  isForeign: boolean;
}

function Posts(props: PostsProps) {
  const { posts, post, instance, isStatic, disableContextMenu, isForeign } = props;
  // Posts that nobody looked at for long are no longer stored.
  const isStored = Boolean(useEntry(states.statuses, statusKey(post?.id, instance)));
  // Several posts are drawn from the copies in the notification. A list of one falls through to
  // the single post below.
  if (posts.length > 1) {
    return (
      <ul class="notification-posts">
        {posts.map(
          (one) =>
            one && (
              <li key={one.id}>
                <ReadMoreLink class="status-link" to={statusRoute(one.id, instance)}>
                  <StatusView
                    status={one}
                    instance={instance}
                    size="s"
                    previewMode
                    allowContextMenu
                    allowFilters
                  />
                </ReadMoreLink>
              </li>
            ),
        )}
      </ul>
    );
  }
  if (!post) return null;
  // A stored post is passed by id, so the view takes it from the store; a static or no longer
  // stored one is passed whole. For another account's notification the app's menu is switched off
  // on both the link and the view, because its actions would be done by the current account.
  return (
    <ReadMoreLink
      class="status-link"
      to={statusRoute(post.id, instance)}
      onContextMenu={disableContextMenu || isForeign ? undefined : passContextMenu}
    >
      <StatusView
        {...(isStatic || !isStored ? { status: post } : { statusID: post.id })}
        instance={instance}
        size="s"
        readOnly
        allowContextMenu={!isForeign}
        allowFilters
      />
    </ReadMoreLink>
  );
}
