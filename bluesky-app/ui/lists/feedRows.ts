import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import "../controls/container-link.ts";
import { cdnImageUrl, formatHandle } from "../../core/dataHelpers.ts";
import { linkToFeed } from "../../core/navigation.ts";
import { showStandIn } from "../../core/utils.ts";
import type { FeedGeneratorView } from "../../core/wire.ts";
import { drawEach } from "../drawing/drawEach.ts";
import { endMessageTemplate, listEndTemplate, type NextPage, pagedListTemplate } from "./pagedList.ts";

const SKELETON_COUNT = 10;

/** A feed or a list as some answers bring it: without its creator */
export type WithoutCreator<View extends { creator: unknown }> = Omit<View, "creator"> & {
  creator?: View["creator"];
};

export interface FeedsListItem {
  /** A row without one leads nowhere. */
  href: string | null;
  /** Stands in place of the avatar. */
  icon?: unknown;
  avatar?: string | undefined;
  fallbackAvatar?: string;
  title: string;
  creatorLine: string | null;
  description?: string | undefined;
  rightItem?: unknown;
  /** Tells the owner of a reordered list what each row stands for. */
  pinnedValue?: string;
}

function pictureTemplate({ icon, avatar, fallbackAvatar = "", title }: FeedsListItem): TemplateResult {
  if (icon) return html`<div class="feeds-list-item-avatar">${icon}</div>`;
  return html`<img
    class="feeds-list-item-avatar"
    src=${avatar ? cdnImageUrl(avatar) : fallbackAvatar}
    alt=${title}
    loading="lazy"
    decoding="async"
    @error=${(event: Event) => showStandIn(event, fallbackAvatar)}
  />`;
}

/** The shape that rows of feeds and of lists share. */
export function feedsListItemTemplate(item: FeedsListItem): TemplateResult {
  const { href, title, creatorLine, description, rightItem, pinnedValue = nothing } = item;
  const content = html`${pictureTemplate(item)}
    <div class="feeds-list-item-text">
      <div class="feeds-list-item-title" dir="auto">${title}</div>
      ${creatorLine ? html`<div class="feeds-list-item-creator">${creatorLine}</div>` : nothing}
      ${description ? html`<div class="feeds-list-item-description" dir="auto">${description}</div>` : nothing}
    </div>
    ${rightItem ?? nothing}`;
  return href === null
    ? html`<div class="feeds-list-item" data-pinned-value=${pinnedValue}>${content}</div>`
    : html`<container-link class="feeds-list-item" href=${href} data-pinned-value=${pinnedValue}>${content}</container-link>`;
}

/** One custom feed. */
export function feedGeneratorListItemTemplate({
  feedGenerator,
  currentUserDid,
}: {
  feedGenerator: WithoutCreator<FeedGeneratorView>;
  currentUserDid?: string | null | undefined;
}): TemplateResult {
  const { creator, avatar, displayName } = feedGenerator;
  const by = creator && (creator.did === currentUserDid ? "you" : formatHandle(creator));
  return feedsListItemTemplate({
    href: linkToFeed(feedGenerator),
    avatar,
    fallbackAvatar: "/img/feed-avatar-fallback.svg",
    title: displayName,
    creatorLine: by ? `Feed by ${by}` : null,
  });
}

export function feedsListItemSkeletonTemplate(): TemplateResult {
  return html`<div class="feeds-list-item" aria-hidden="true">
    <div class="feeds-list-item-avatar skeleton"></div>
    <div class="feeds-list-item-text">
      <div class="skeleton skeleton-line short"></div>
      <div class="skeleton skeleton-line"></div>
    </div>
  </div>`;
}

/** Rows of any kind, which the caller draws. */
export function feedsFeedTemplate<Item>({
  items,
  renderItem,
  keyOf,
  emptyMessage,
  hasMore = false,
  onLoadMore,
  isEditing = false,
  failure,
}: {
  /** Absent while the first page loads. */
  items: readonly Item[] | null | undefined;
  renderItem: (item: Item) => unknown;
  /** For rows that change places: each keeps its own element. */
  keyOf?: (item: Item) => unknown;
  emptyMessage?: string | null | undefined;
  hasMore?: NextPage;
  onLoadMore?: (() => unknown) | null | undefined;
  isEditing?: boolean;
  /** What went wrong with the next page, or with the first one. */
  failure?: unknown;
}): TemplateResult {
  if (!items && failure) return html`<div class="feeds-list">${failure}</div>`;
  if (!items) {
    const skeletons = Array.from({ length: SKELETON_COUNT }, feedsListItemSkeletonTemplate);
    return html`<div class="feeds-list" aria-busy="true">${skeletons}</div>`;
  }
  const isStillLoading = Boolean(hasMore && onLoadMore);
  const isKnownEmpty = items.length === 0 && !isStillLoading;
  const drawn = drawEach(items, (item) => ({ key: keyOf?.(item), content: renderItem(item) }));
  const rows = keyOf
    ? repeat(
        drawn,
        ({ key }) => key,
        ({ content }) => content,
      )
    : drawn.map(({ content }) => content);
  const list = html`<div class="feeds-list" ?data-editing=${isEditing}>
    ${isKnownEmpty && emptyMessage ? endMessageTemplate(emptyMessage) : rows}
    ${hasMore || failure ? listEndTemplate(failure) : nothing}
  </div>`;
  return onLoadMore
    ? pagedListTemplate({ rowCount: items.length, hasMore, onLoadMore, content: list })
    : list;
}
