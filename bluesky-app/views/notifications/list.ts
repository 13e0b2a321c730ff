/*
 * Draws the groups as a list that asks for the next page as the reader nears its end. Every group
 * becomes a keyed row whose content is drawn again when what it shows has changed. The cursor
 * decides what stands below the rows: skeletons while there is more, a closing message when there
 * is not, and a failure in place of either.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import "../../ui/lists/infinite-scroll-container.ts";
import { drawEach } from "../../ui/drawing/drawEach.ts";
import { drawWhenChanged } from "../../ui/drawing/drawWhenChanged.ts";
import { loadMoreHandler } from "../../ui/lists/paging.ts";
import { postSkeletonTemplate } from "../../ui/posts/postFeed.ts";
import type { NotificationGroup } from "./grouping.ts";
import { notificationTemplate, type RowOptions } from "./rows.ts";

const SKELETON_COUNT = 10;
export const skeletonsTemplate = () => Array.from({ length: SKELETON_COUNT }, postSkeletonTemplate);

/** By its oldest member: a row stays the same one while more people join it. */
const getKey = ({ type, notifications }: NotificationGroup) => `${type} ${notifications.at(-1)?.uri}`;

/** What a row shows; the notifications themselves are new objects whenever anything around them changes. */
function getShown({ type, notifications }: NotificationGroup): unknown[] {
  // The newest member speaks for the whole row; the others add only their authors.
  const [{ isRead, subject, reasonSubject, post, parentPost }] = notifications;
  const authors = notifications.map(({ author }) => author);
  return [type, isRead, subject, reasonSubject, post, parentPost, ...authors];
}

interface ListOptions extends RowOptions {
  cursor: string | null;
  onLoadMore: () => Promise<unknown>;
  failure: unknown;
}

export function notificationListTemplate(
  groups: readonly NotificationGroup[],
  { cursor, onLoadMore, failure, ...row }: ListOptions,
): TemplateResult {
  // No groups with a cursor left is not the end: a page may hold only hidden groups, so the
  // container must still be drawn to load the next one.
  if (groups.length === 0 && !cursor) {
    return html`${failure ?? html`<div class="empty-state">No notifications yet!</div>`}`;
  }
  // The current user comes from outside the group, so it is compared along with what the group
  // shows.
  const rows = drawEach(groups, (group) => ({
    key: getKey(group),
    content: drawWhenChanged(group, [...getShown(group), row.currentUser], () =>
      notificationTemplate(group, row),
    ),
  }));
  const end = cursor ? skeletonsTemplate() : html`<div class="feed-end-message">No more notifications</div>`;
  // Without a cursor the page attribute is left out and loading is disabled.
  return html`<infinite-scroll-container
      page=${cursor ?? nothing}
      ?disabled=${!cursor}
      @load-more=${loadMoreHandler(cursor, onLoadMore)}
    >
      ${repeat(
        rows,
        ({ key }) => key,
        ({ content }) => html`${content}`,
      )}
      ${failure ?? end}
    </infinite-scroll-container>`;
}
