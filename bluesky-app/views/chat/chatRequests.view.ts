import { html, nothing, render, type TemplateResult } from "lit-html";
import "../../ui/controls/container-link.ts";
import "../../ui/lists/infinite-scroll-container.ts";
import { getDisplayName, getGroupConvoDetails, getGroupConvoOwner } from "../../core/dataHelpers.ts";
import { linkToConvo } from "../../core/navigation.ts";
import { showToast } from "../../core/page/toasts.ts";
import { bindPageTitle, onPageShow, pageEffect } from "../../core/router.ts";
import { SignalSet } from "../../core/signals.ts";
import type { ConvoView } from "../../core/wire.ts";
import { isPassing } from "../../network/api.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { loadMoreHandler } from "../../ui/lists/paging.ts";
import { getOtherMembers } from "../../ui/messages/people.ts";
import { knownFollowersSummaryTemplate } from "../../ui/people/knownFollowers.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { ignorePressesOnMovedRows } from "../shared/movedRows.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { unsentTexts } from "./chatDetail/state.ts";
import {
  CONVO_ITEM,
  type ConvoRowOptions,
  convoListTemplate,
  convoPictureTemplate,
  convoSkeletonsTemplate,
  convoSummaryTemplate,
} from "./convoRow.ts";
import { reloadForNews } from "./reloadForNews.ts";

const SKELETON_COUNT = 3;

/** How the reader may know who is asking. */
function relationTemplate({ convo, currentUser }: ConvoRowOptions): TemplateResult | typeof nothing {
  if (getGroupConvoDetails(convo)) {
    const owner = getGroupConvoOwner(convo);
    return owner
      ? html`<div class="known-followers"><span><bdi>${getDisplayName(owner)}</bdi> added you</span></div>`
      : nothing;
  }
  const profile = getOtherMembers(convo, currentUser.did)[0] ?? { did: "", handle: "" };
  return knownFollowersSummaryTemplate({ profile, showPlaceholder: true });
}

interface RequestActions {
  onAccept: (convo: ConvoView) => unknown;
  onReject: (convo: ConvoView) => unknown;
}

function requestItemTemplate(
  { isBusy, ...options }: ConvoRowOptions & { isBusy: boolean },
  { onAccept, onReject }: RequestActions,
): TemplateResult {
  const { convo } = options;
  const group = getGroupConvoDetails(convo);
  const canAccept = !group || group.lockStatus === "unlocked";
  return html`<div class="chat-request">
    <container-link class="convo-row" href=${linkToConvo(convo.id)}>
      <div class="convo-row-picture">${convoPictureTemplate(options)}</div>
      <div class="convo-row-text">
        ${convoSummaryTemplate({ ...options, interaction: convo.lastMessage ?? null })} ${relationTemplate(options)}
      </div>
    </container-link>
    <div class="chat-request-buttons">
      ${
        canAccept
          ? html`<button type="button" class="rounded-button primary-button" ?disabled=${isBusy} @click=${() => onAccept(convo)}>
              Accept
            </button>`
          : nothing
      }
      <button type="button" class="rounded-button" ?disabled=${isBusy} @click=${() => onReject(convo)}>Reject</button>
    </div>
  </div>`;
}

/** Conversations that others began and the user has not let in yet. */
export async function chatRequestsView({ root, router, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireAuth();
  const { derived, requests, mutations } = dataLayer;
  const presence = watchPresence(root);
  /** Requests whose answer is on its way. */
  const $busyIds = new SignalSet<string>();

  const reload = () =>
    requests
      .loadConvoRequestList({ reload: true })
      .catch((error: unknown) => console.error("Error loading chat requests:", error));

  async function answer(convo: ConvoView, act: () => Promise<unknown>, failure: string): Promise<boolean> {
    if ($busyIds.has(convo.id)) return false;
    $busyIds.add(convo.id);
    try {
      await act();
      return true;
    } catch (error) {
      console.error(failure, error);
      showToast(failure, { style: "error" });
      // Another device may have answered the request.
      if (!isPassing(error)) void reload();
      return false;
    } finally {
      $busyIds.delete(convo.id);
    }
  }
  async function handleAccept(convo: ConvoView): Promise<void> {
    const accept = () => mutations.acceptConvo(convo);
    const isAccepted = await answer(convo, accept, "Failed to accept chat request");
    if (isAccepted && presence.isPresent) void router.go(linkToConvo(convo.id));
  }
  async function handleReject(convo: ConvoView): Promise<void> {
    const reject = () => mutations.rejectConvo(convo);
    if (await answer(convo, reject, "Failed to reject chat request")) unsentTexts.delete(convo.id);
  }

  function bodyTemplate(): unknown {
    const failure = requestErrorTemplate(
      requests,
      "loadConvoRequestList",
      "There was an error loading chat requests.",
    );
    const convos = derived.$convoRequestList.get();
    const currentUser = derived.$currentUser.get();
    if (!convos && failure) return failure;
    if (!convos || !currentUser) return convoSkeletonsTemplate(SKELETON_COUNT, { withButtons: true });
    const cursor = derived.$convoRequestListCursor.get();
    if (convos.length === 0 && !cursor) {
      return failure ?? html`<div class="empty-state">No chat requests</div>`;
    }
    return html`<infinite-scroll-container
      page=${cursor ?? nothing}
      ?disabled=${!cursor}
      @load-more=${loadMoreHandler(cursor, () => requests.loadConvoRequestList())}
    >
      ${convoListTemplate(
        convos,
        (convo) => ({
          convo,
          currentUser,
          profiles: derived.$convoProfiles.get(convo.id),
          isBusy: $busyIds.has(convo.id),
        }),
        (options) => requestItemTemplate(options, { onAccept: handleAccept, onReject: handleReject }),
      )}
      ${failure ?? (cursor ? convoSkeletonsTemplate(SKELETON_COUNT, { withButtons: true }) : nothing)}
    </infinite-scroll-container>`;
  }

  function draw(): void {
    const isLoading = requests.statusStore.$statuses.get("loadConvoRequestList").loading;
    render(
      html`<div id="chat-requests-view">
        ${headerTemplate({
          title: "Chat requests",
          backButtonFallbackRoute: "/messages",
          showLoadingSpinner: isLoading && derived.$convoRequestList.get() !== null,
        })}
        <main>${bodyTemplate()}</main>
      </div>`,
      root,
    );
  }

  bindPageTitle(root, () => "Chat request inbox");
  pageEffect(root, draw, { debugName: "chatRequestsView" });
  ignorePressesOnMovedRows(root, CONVO_ITEM);
  reloadForNews(root, {
    api: dataLayer.api,
    isLoading: () => requests.getStatus("loadConvoRequestList").loading,
    reload,
  });
  onPageShow(root, ({ action }) => {
    if (action !== "restore") void reload();
  });
}
