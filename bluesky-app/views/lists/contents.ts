import { html, nothing, type TemplateResult } from "lit-html";
import { isModerationList } from "../../dataHelpers.ts";
import { requestErrorTemplate } from "../../templates/loadError.ts";
import { postFeedTemplate } from "../../templates/postFeed.ts";
import type { ViewContext } from "../../viewContext.ts";
import type { ListView } from "../../wire.ts";
import { profileListTemplate } from "../shared/profileList.ts";
import type { ListLoader } from "./loading.ts";

interface ContentOptions {
  context: ViewContext;
  loader: ListLoader;
  /** Null for who didn't make the list. */
  onAddPeople: (() => unknown) | null;
}

/** Where nobody is there yet. */
function addPeopleTemplate(
  loaded: readonly unknown[] | undefined,
  { onAddPeople }: ContentOptions,
): TemplateResult | typeof nothing {
  if (loaded?.length !== 0 || !onAddPeople) return nothing;
  return html`<div class="list-add-people">
    <button type="button" class="rounded-button primary-button" @click=${() => onAddPeople()}>Add people to list</button>
  </div>`;
}

export function postsTemplate(options: ContentOptions): TemplateResult {
  const { context, loader } = options;
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  const { derived, requests } = dataLayer;
  const { listUri } = loader;
  const feed = derived.$hydratedFeeds.get(listUri);
  return html`${postFeedTemplate({
    feed,
    currentUser: derived.$currentUser.get(),
    currentUserDid: derived.$currentUserDid.get(),
    isAuthenticated,
    hiddenPostUris: derived.$showLessInteractions.get(listUri).flatMap(({ item }) => item ?? []),
    postInteractionHandler: interactionHandlers.postInteractionHandler,
    onLoadMore: () => loader.loadFeedPage(),
    showEndMessage: true,
    failure: requestErrorTemplate(requests, `loadNextFeedPage-${listUri}`, "Error loading posts"),
    pluginService,
  })}
  ${feed?.cursor ? nothing : addPeopleTemplate(feed?.feed, options)}`;
}

export function peopleTemplate(list: ListView, options: ContentOptions): TemplateResult {
  const { context, loader } = options;
  const { derived, requests } = context.dataLayer;
  const { listUri } = loader;
  const page = derived.$listMembers.get(listUri);
  return html`${profileListTemplate(context, {
    profiles: page?.members,
    hasMore: page?.cursor,
    onLoadMore: () => loader.loadMembers(),
    emptyMessage: "This list has no members.",
    failure: requestErrorTemplate(requests, `loadListMembers-${listUri}`, "Error loading people"),
    showEndMessage: true,
    ...(isModerationList(list) ? { rightItemTemplate: null } : {}),
  })}
  ${page?.cursor ? nothing : addPeopleTemplate(page?.members, options)}`;
}
