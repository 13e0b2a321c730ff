import { html, nothing, render, type TemplateResult } from "lit-html";
import "../../ui/controls/app-icon.ts";
import "../../ui/controls/container-link.ts";
import "../../ui/lists/infinite-scroll-container.ts";
import { getLastInteraction } from "../../core/dataHelpers.ts";
import { inboxIconTemplate, messagePlusIconTemplate } from "../../core/icons.ts";
import { linkToConvo } from "../../core/navigation.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../../core/router.ts";
import { classnames } from "../../core/utils.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { loadMoreHandler } from "../../ui/lists/paging.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { ignorePressesOnMovedRows } from "../shared/movedRows.ts";
import {
  CONVO_ITEM,
  type ConvoRowOptions,
  convoListTemplate,
  convoPictureTemplate,
  convoSkeletonsTemplate,
  convoSummaryTemplate,
} from "./convoRow.ts";
import { reloadForNews } from "./reloadForNews.ts";

const PAGE_SIZE = 30;
const SKELETON_COUNT = 8;

function inboxButtonTemplate({ hasUnread }: { hasUnread: boolean }): TemplateResult {
  return html`<a
    class="header-icon-link chat-inbox-link"
    href="/messages/inbox"
    aria-label=${hasUnread ? "Requests (unread)" : "Requests"}
    >${inboxIconTemplate()}${hasUnread ? html`<span class="unread-dot"></span>` : nothing}</a
  >`;
}

function convoItemTemplate(options: ConvoRowOptions): TemplateResult {
  const { convo } = options;
  const isUnread = convo.unreadCount > 0;
  const marks = html`${convo.muted ? html`<app-icon icon="bell-off" role="img" aria-label="Muted"></app-icon>` : nothing}
  ${isUnread ? html`<span class="visually-hidden">Unread</span>` : nothing}`;
  return html`<container-link
    class=${classnames("convo-row", { unread: isUnread, muted: convo.muted })}
    href=${linkToConvo(convo.id)}
  >
    <div class="convo-row-picture">${convoPictureTemplate(options)}</div>
    <div class="convo-row-text">
      ${convoSummaryTemplate({ ...options, interaction: getLastInteraction(convo), marks })}
    </div>
  </container-link>`;
}

/** The user's conversations, the one where something happened last at the top. */
export async function chatView({ root, layout, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, chatNotificationService, newChatService } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;

  const load = ({ reload = false } = {}) => requests.loadConvoList({ reload, limit: PAGE_SIZE });
  const reload = () =>
    load({ reload: true }).catch((error: unknown) => console.error("Error loading conversations:", error));
  const openNewChat = () => newChatService?.openNewChatDialog();

  function bodyTemplate(): unknown {
    const failure = requestErrorTemplate(
      requests,
      "loadConvoList",
      "There was an error loading conversations.",
    );
    const convos = derived.$convoList.get();
    const currentUser = derived.$currentUser.get();
    if (!convos && failure) return failure;
    if (!convos || !currentUser) return convoSkeletonsTemplate(SKELETON_COUNT);
    const cursor = derived.$convoListCursor.get();
    const accepted = convos.filter(({ status }) => status !== "request");
    // The first pages may hold nothing but requests.
    if (accepted.length === 0 && !cursor) {
      if (failure) return failure;
      return html`<div class="empty-state">
        <p>No conversations yet!</p>
        <button type="button" class="rounded-button primary-button" @click=${openNewChat}>New chat</button>
      </div>`;
    }
    return html`<infinite-scroll-container
      page=${cursor ?? nothing}
      ?disabled=${!cursor}
      @load-more=${loadMoreHandler(cursor, () => load())}
    >
      ${convoListTemplate(
        accepted,
        (convo) => ({ convo, currentUser, profiles: derived.$convoProfiles.get(convo.id) }),
        convoItemTemplate,
      )}
      ${failure ?? (cursor ? convoSkeletonsTemplate(SKELETON_COUNT) : nothing)}
    </infinite-scroll-container>`;
  }

  function draw(): void {
    const isLoading = requests.statusStore.$statuses.get("loadConvoList").loading;
    const hasUnread = (chatNotificationService?.$numUnreadRequestConvos.get() ?? 0) > 0;
    render(
      html`<div id="chat-view">
        ${headerTemplate({
          title: "Chats",
          leftButton: "menu",
          onClickMenuButton: () => layout?.openSidebar(),
          showLoadingSpinner: isLoading && derived.$convoList.get() !== null,
          rightItemTemplate: () =>
            html`${inboxButtonTemplate({ hasUnread })}
              <button type="button" class="icon-button" aria-label="New chat" @click=${openNewChat}>
                ${messagePlusIconTemplate()}
              </button>`,
        })}
        <main>${bodyTemplate()}</main>
        <button type="button" class="floating-compose-button" aria-label="New chat" @click=${openNewChat}>
          ${messagePlusIconTemplate()}
        </button>
      </div>`,
      root,
    );
  }

  bindPageTitle(root, () => "Messages");
  pageEffect(root, draw, { debugName: "chatView" });
  ignorePressesOnMovedRows(root, CONVO_ITEM);
  bindToPage(root, layout, "active-nav-click", reload);
  reloadForNews(root, {
    api: dataLayer.api,
    isLoading: () => requests.getStatus("loadConvoList").loading,
    reload,
  });
  onPageShow(root, ({ action }) => {
    if (action !== "restore") void reload();
  });
}
