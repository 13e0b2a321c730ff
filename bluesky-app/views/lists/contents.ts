/*
 * Builds the two panels of a list page, posts and people, from what the data layer holds for the
 * loader's listUri. Both read signals while they build their template, hand further loading to the
 * loader, and share the way they show failures and the button for adding people. The button
 * appears once a panel has loaded and turned out empty with no further page.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { isModerationList } from "../../core/dataHelpers.ts";
import type { ListView } from "../../core/wire.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ViewContext } from "../../viewContext.ts";
import { profileListTemplate } from "../shared/profileList.ts";
import type { ListLoader } from "./loading.ts";

/**
 * Passed whole to both panels and on to the helpers, so that these see the same loader and the
 * same owner rights.
 */
interface ContentOptions {
  context: ViewContext;
  loader: ListLoader;
  /** Null for who didn't make the list. */
  onAddPeople: (() => unknown) | null;
}

/** Nobody asks for the contents of a list that the server doesn't know. */
function failureTemplate(
  requestId: string,
  message: string,
  { context, loader }: ContentOptions,
): TemplateResult | null {
  const { requests } = context.dataLayer;
  const failure = requestErrorTemplate(requests, requestId, message);
  // The panel's own error comes first. Without one, the failure of the list request is shown only
  // after the loader has asked a second time. Until then the result is null, because a list that
  // was just made may still turn up.
  if (failure || !loader.$hasAskedAgain.get()) return failure;
  return requestErrorTemplate(requests, `loadList-${loader.listUri}`, "Error loading list");
}

/** Where nobody is there yet. */
function addPeopleTemplate(
  loaded: readonly unknown[] | undefined,
  { onAddPeople }: ContentOptions,
): TemplateResult | typeof nothing {
  // Undefined stands for not loaded yet, so it yields nothing. An empty array yields the button if
  // there is a handler for it.
  if (loaded?.length !== 0 || !onAddPeople) return nothing;
  return html`<div class="list-add-people">
    <button type="button" class="rounded-button primary-button" @click=${() => onAddPeople()}>Add people to list</button>
  </div>`;
}

/**
 * Draws the feed stored under the list's address. The posts marked as unwanted are passed along by
 * address, with entries that carry no item left out.
 */
export function postsTemplate(options: ContentOptions): TemplateResult {
  const { context, loader } = options;
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  const { derived } = dataLayer;
  const { listUri } = loader;
  // Undefined until the first page is there, hence the optional access to its cursor and posts
  // further down.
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
    failure: failureTemplate(`loadNextFeedPage-${listUri}`, "Error loading posts", options),
    pluginService,
  })}
  ${feed?.cursor ? nothing : addPeopleTemplate(feed?.feed, options)}`;
}

/**
 * Needs the list itself, unlike postsTemplate, because its purpose matters: a moderation list
 * passes null for the item beside each account, so its members are shown without that control.
 */
export function peopleTemplate(list: ListView, options: ContentOptions): TemplateResult {
  const { context, loader } = options;
  const { derived } = context.dataLayer;
  const { listUri } = loader;
  const page = derived.$listMembers.get(listUri);
  return html`${profileListTemplate(context, {
    profiles: page?.members,
    hasMore: page?.cursor,
    onLoadMore: () => loader.loadMembers(),
    emptyMessage: "This list has no members.",
    failure: failureTemplate(`loadListMembers-${listUri}`, "Error loading people", options),
    showEndMessage: true,
    ...(isModerationList(list) ? { rightItemTemplate: null } : {}),
  })}
  ${page?.cursor ? nothing : addPeopleTemplate(page?.members, options)}`;
}
