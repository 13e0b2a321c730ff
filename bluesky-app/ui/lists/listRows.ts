import type { TemplateResult } from "lit-html";
import { formatHandle, isModerationList } from "../../core/dataHelpers.ts";
import { linkToList } from "../../core/navigation.ts";
import type { ListView } from "../../core/wire.ts";
import { feedsFeedTemplate, feedsListItemTemplate, type WithoutCreator } from "./feedRows.ts";

function listItemTemplate(list: WithoutCreator<ListView>): TemplateResult {
  const kind = isModerationList(list) ? "Moderation list" : "List";
  return feedsListItemTemplate({
    href: linkToList(list),
    avatar: list.avatar,
    fallbackAvatar: "/img/list-avatar-fallback.svg",
    title: list.name,
    creatorLine: list.creator ? `${kind} by ${formatHandle(list.creator)}` : null,
  });
}

/** Lists of accounts. */
export function listFeedTemplate({
  lists,
  cursor,
  onLoadMore,
  failure,
}: {
  lists: readonly WithoutCreator<ListView>[] | null | undefined;
  cursor?: string | null | undefined;
  onLoadMore?: (() => unknown) | null | undefined;
  failure?: unknown;
}): TemplateResult {
  return feedsFeedTemplate({
    items: lists,
    renderItem: listItemTemplate,
    emptyMessage: "No lists.",
    hasMore: cursor,
    onLoadMore,
    failure,
  });
}
