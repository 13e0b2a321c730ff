/*
 * Turns one timeline entry into list rows. TimelineItem sends a group to GroupItem, and draws a
 * lone post as media or as a linked row. GroupItem filters the group's posts and draws them as a
 * carousel in one row, or as a row for each post of a thread or conversation, where some shrink to
 * CompactThreadItem. The memo lets a parent's redraw through only when the entry key or the
 * instance differs; a group that gains or loses a post has another key, so it is drawn anew.
 */
import { memo } from "preact/compat";
import { clientApi } from "../../core/api/clients.ts";
import { type FilterPlace, filterStatuses, isFiltered } from "../../core/content/filters.ts";
import { statusPeek } from "../../core/content/statusPeek.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { chunk } from "../../core/util/chunk.ts";
import { ReadMoreLink } from "../post/ReadMoreLink.tsx";
import { StatusView } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { ThreadBadge } from "../post/ThreadBadge.tsx";
import { getEntryKey, isGroup, type PostGroup, type TimelineEntry } from "./grouping.ts";
import { MediaPost } from "./lateParts.ts";
import { StatusCarousel } from "./StatusCarousel.tsx";
import { TimelineRow } from "./TimelineRow.tsx";

export interface TimelineItemProps {
  status: TimelineEntry;
  instance?: string;
  /** Posts are drawn as they are stored, and follow each change. */
  useItemID?: boolean;
  /**
   * Only groups read this here; a lone post is drawn without asking the filters in this component.
   */
  filterContext?: FilterPlace;
  showFollowedTags?: boolean;
  showReplyParent?: boolean;
  view?: "link-mentions" | "media";
  /** Pictures stand above the words. */
  mediaFirst?: boolean;
}

/** The middle of a long thread is told in a line each. */
const LONG_THREAD = 3;

/** How many posts with a warning share a place among the boosts */
const STACKED = 5;

/**
 * With useItemID, StatusView gets only the ID and has to find the post itself; a pinned post is
 * handed over whole even then.
 */
const getPost = (post: StoredStatus, useItemID?: boolean) =>
  useItemID && !post._pinned ? { statusID: post.id } : { status: post };

/** One entry of a timeline: a post, a row of boosts, or posts that answer each other. */
export const TimelineItem = memo(
  (props: TimelineItemProps) => {
    const { status, instance, useItemID, showFollowedTags, showReplyParent } = props;
    // This comes before the other cases because it narrows the type to a single post; groups go to
    // GroupItem in the media view too.
    if (isGroup(status)) return <GroupItem {...props} group={status} />;
    if (props.view === "media") {
      return (
        <MediaPost
          class="timeline-item"
          parent="li"
          {...getPost(status, useItemID)}
          instance={clientApi({ instance }).instance}
        />
      );
    }
    // The row is keyed by the entry, but a boost links to the boosted post: boost 12 of post 7 has
    // the row key 12 and leads to 7.
    return (
      <TimelineRow rowKey={getEntryKey(status)}>
        <Link class="status-link timeline-item" to={statusRoute((status.reblog ?? status).id, instance)}>
          <StatusView
            {...getPost(status, useItemID)}
            instance={instance}
            enableCommentHint
            showFollowedTags={showFollowedTags}
            showReplyParent={showReplyParent}
            mediaFirst={props.mediaFirst}
          />
        </Link>
      </TimelineRow>
    );
  },
  (before, after) =>
    getEntryKey(before.status) === getEntryKey(after.status) && before.instance === after.instance,
);

function GroupItem({
  group,
  instance,
  useItemID,
  filterContext,
  showFollowedTags,
  mediaFirst,
}: TimelineItemProps & { group: PostGroup }) {
  const { type } = group;
  // The carousel's count and the start, middle and end places come from the posts that remain,
  // while a carousel's row key still names the whole group.
  const posts = filterStatuses(group.items, filterContext) as readonly StoredStatus[];
  if (posts.length === 0) return null;
  if (type === "boosts" || type === "pinned") {
    // Any filter decision except a blur counts as a warning here.
    const isWarned = ({ filtered }: StoredStatus) => {
      const decision = isFiltered(filtered, filterContext);
      return Boolean(decision && decision.action !== "blur");
    };
    // A single warned post gets a full place after the others. Two or more are stacked: 7 warned
    // posts take two places, of 5 and 2.
    const warned = posts.filter(isWarned);
    const draw = (post: StoredStatus, isStacked: boolean) => (
      <ReadMoreLink
        key={post.id}
        class="status-carousel-link timeline-item-alt"
        to={statusRoute((post.reblog ?? post).id, instance)}
      >
        <StatusView
          {...getPost(post, useItemID)}
          instance={instance}
          size="s"
          {...(!isStacked && { contentTextWeight: true, enableCommentHint: true, mediaFirst })}
        />
      </ReadMoreLink>
    );
    return (
      <TimelineRow rowKey={getEntryKey(group)} class="timeline-item-carousel">
        <StatusCarousel
          class={`${type}-carousel`}
          title={
            type === "pinned"
              ? t("Pinned posts")
              : t("{0, plural, one {# Boost} other {# Boosts}}", [posts.length])
          }
        >
          {[...posts.filter((post) => !isWarned(post)), ...(warned.length > 1 ? [] : warned)].map((post) => (
            <li key={post.id}>{draw(post, false)}</li>
          ))}
          {warned.length > 1 &&
            chunk(warned, STACKED).map((stack) => (
              <li key={stack[0]?.id} class="timeline-item-carousel-group">
                {stack.map((post) => draw(post, true))}
              </li>
            ))}
        </StatusCarousel>
      </TimelineRow>
    );
  }

  const first = posts[0]?.account.id;
  return (
    <>
      {posts.map((post, index) => {
        // Index 0 is tested first, so a post that remains alone is a start, not an end, and gets
        // no comment hint.
        const place = index === 0 ? "start" : index === posts.length - 1 ? "end" : "middle";
        const isOther = post.account.id !== first;
        // Beyond either end the neighbour is undefined and can't match the first author, so this
        // is false for the first and last post.
        const isAmongOwn = [posts[index - 1], post, posts[index + 1]].every(
          (one) => one?.account.id === first,
        );
        // From the second post on, a sensitive post by the first author with a warning text
        // shrinks, whatever the length or place.
        const isWarned = index > 0 && !isOther && Boolean(post.sensitive && post.spoilerText);
        // Otherwise it takes four posts or more. In a conversation by A, A, A, B, A only the
        // second shrinks, because the third stands next to B; in a thread of five all three middle
        // ones do.
        const isCompact =
          isWarned || (posts.length > LONG_THREAD && place === "middle" && (type === "thread" || isAmongOwn));
        return (
          <TimelineRow
            key={post.id}
            rowKey={post.id}
            class={`timeline-item-container timeline-item-container-type-${type} timeline-item-container-${place}${isOther ? " timeline-item-diff-author" : ""}`}
          >
            <Link class="status-link timeline-item" to={statusRoute(post.id, instance)}>
              {isCompact ? (
                <CompactThreadItem status={post} instance={instance} filterContext={filterContext} />
              ) : (
                <StatusView
                  {...getPost(post, useItemID)}
                  instance={instance}
                  enableCommentHint={place === "end"}
                  showFollowedTags={showFollowedTags}
                />
              )}
            </Link>
          </TimelineRow>
        );
      })}
    </>
  );
}

type CompactThreadItemProps = Pick<TimelineItemProps, "instance" | "filterContext"> & {
  status: StoredStatus;
};

function CompactThreadItem({ status, instance, filterContext }: CompactThreadItemProps) {
  const number = useEntry(states.statusThreadNumber, statusKey(status.id, instance));
  const { filtered, spoilerText, visibility, language } = status;
  // Only a "warn" decision puts the filter's titles in place of the summary within the line.
  const decision = isFiltered(filtered, filterContext);
  const summary = statusPeek(status);
  return (
    <div class={`status compact-thread${visibility === "direct" ? " visibility-direct" : ""}`} tabIndex={-1}>
      <ThreadBadge index={number} />
      <div class="content-compact clip" title={summary} lang={language ?? undefined} dir="auto">
        {decision && decision.action === "warn" ? (
          <span class="status-filtered-badge" title={decision.titlesStr}>
            {t("Filtered")} {decision.titlesStr}
          </span>
        ) : (
          <>
            {summary} {spoilerText && <Icon icon="eye-close" size="s" alt={t("Content warning")} />}
          </>
        )}
      </div>
    </div>
  );
}
