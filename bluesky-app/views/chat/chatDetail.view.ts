import { html, nothing, render } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import "../../dialogs/chat/reactions-dialog.ts";
import { trackKeyboardInset } from "../../core/page/keyboardInset.ts";
import { liftToasts } from "../../core/page/toasts.ts";
import { bindPageTitle, onPageHide, onPageShow, pageEffect, whileActive } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import { raf } from "../../core/utils.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { onRecovery } from "../shared/recovery.ts";
import { Conversation } from "./chatDetail/conversation.ts";
import { chatHeaderTemplate } from "./chatDetail/header.ts";
import { inputAreaTemplate } from "./chatDetail/inputArea.ts";
import { MessageArea } from "./chatDetail/messageArea.ts";
import { MessageComposer } from "./chatDetail/messageComposer.ts";
import { MessageFetcher } from "./chatDetail/messageFetcher.ts";
import { MessageInteractions } from "./chatDetail/messageInteractions.ts";
import { bindReadMark } from "./chatDetail/readMark.ts";
import { MessageScrolling } from "./chatDetail/scrolling.ts";
import { ChatDetailState } from "./chatDetail/state.ts";
import { type ConvoTexts, createConvoActions } from "./convoActions.ts";

const MESSAGE_FIELD_HEIGHT_PX = 56;
const FOLLOWED_MESSAGE_COUNT = 10;

const TEXTS: ConvoTexts = {
  muted: "Conversation muted",
  unmuted: "Conversation unmuted",
  muteFailure: "Failed to mute conversation",
  unmuteFailure: "Failed to unmute conversation",
  leave: "Leave conversation",
  leaveQuestion: () =>
    "Are you sure you want to leave this conversation? It will be removed from your inbox.",
  left: "Left conversation",
  leaveFailure: "Could not leave conversation",
};

/** One conversation. */
export async function chatDetailView({ root, router, params, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, chatNotificationService, identityResolver, pluginService } = context;
  await auth.requireAuth();
  const canViewGroupDetails = await auth.hasScope("rpc:chat.bsky.convo.getConvoMembers");
  const convoId = params.convoId ?? "";

  const state = new ChatDetailState("chatDetailView");
  const conversation = new Conversation(convoId, dataLayer);
  const fetcher = new MessageFetcher(dataLayer, convoId);
  const scrolling = new MessageScrolling(root);
  const composer = new MessageComposer({
    root,
    convoId,
    dataLayer,
    identityResolver,
    state,
    checkForNews: () => fetcher.poll(),
    onSent: () => showSentMessage(conversation, scrolling),
  });
  const interactions = new MessageInteractions({
    root,
    convoId,
    dataLayer,
    state,
    setReply: (message) => composer.setReply(message),
  });
  const messageArea = new MessageArea({
    conversation,
    state,
    scrolling,
    actions: interactions,
    pluginService,
  });
  const { handleToggleMute, handleLeave } = createConvoActions({
    mutations: dataLayer.mutations,
    router,
    presence: watchPresence(root),
    $isMuteSaving: state.$isMuteSaving,
    texts: TEXTS,
  });

  function reactionsDialogTemplate(): unknown {
    const messageId = state.$reactionsDialogMessageId.get();
    const { currentUserDid } = conversation;
    if (!messageId || !currentUserDid) return nothing;
    return html`<reactions-dialog
      .messageId=${messageId}
      .convoId=${convoId}
      .currentUserDid=${currentUserDid}
      .dataLayer=${dataLayer}
      @close=${() => state.$reactionsDialogMessageId.set(null)}
      @remove-reaction=${({ detail }: CustomEvent<{ emoji: string }>) =>
        interactions.handleReactionRemove(detail.emoji, messageId, currentUserDid)}
    ></reactions-dialog>`;
  }

  function draw(): void {
    const previousOldestId = messageArea.oldestDrawnId;
    const template = html`<div class="chat-detail">
      ${chatHeaderTemplate({
        convoId,
        convo: conversation.convo,
        currentUserDid: conversation.currentUserDid,
        canViewGroupDetails,
        isMuteSaving: state.$isMuteSaving.get(),
        router,
        onToggleMute: handleToggleMute,
        onLeave: handleLeave,
      })}
      <main>${messageArea.template()}</main>
      <div class="chat-input-area" ${ref(scrolling.watchInputArea)}>${inputAreaTemplate({ conversation, state, composer, pluginService, ownServer: dataLayer.api })}</div>
      ${reactionsDialogTemplate()}
    </div>`;
    scrolling.keepInView(() => render(template, root), messageArea.oldestDrawnId !== previousOldestId);
    scrolling.attach();
    scrolling.settle();
  }

  bindPageTitle(root, () => "Chat");
  // No name: the log of what caused a run would look at every message.
  pageEffect(root, draw);
  pageEffect(root, () => {
    const { messagePage, currentUserDid, convo } = conversation;
    if (!messagePage || !currentUserDid || !convo) return;
    // What was written before the reader's own last message can come after it.
    const newest = messagePage.messages.slice(0, FOLLOWED_MESSAGE_COUNT);
    const newestIds = newest.map(({ id }) => id).join(" ");
    scrolling.followNewest(newestIds, () => state.$loadingEnabled.set(true));
  });
  pageEffect(root, () => {
    if (!state.$stagedReply.get() && !state.$stagedRecordEmbed.get()) return;
    if (conversation.convo && !conversation.isOpen) composer.clearStaged();
  });
  pageEffect(root, () => {
    if (conversation.messagePage && !state.$isSendingMessage.get()) untrack(() => composer.handleNews());
  });
  onRecovery(root, dataLayer.requests, `loadConvo-${convoId}`, () =>
    conversation.loadMessages({ reload: true }),
  );
  bindReadMark(root, { convoId, dataLayer, chatNotificationService });
  whileActive(root, () => trackKeyboardInset(root));
  whileActive(root, () => liftToasts(MESSAGE_FIELD_HEIGHT_PX));
  root.addEventListener("click", (event) => interactions.handleRootClick(event));
  onPageShow(root, ({ action, scrollY }) => {
    if (action === "restore") {
      window.scrollTo({ top: scrollY, behavior: "instant" });
      scrolling.restore();
    } else {
      scrolling.scrollToBottom();
    }
    // Who has left the conversation and comes back through history must hear that it is gone.
    if (action !== "restore" || !untrack(() => conversation.convo)) {
      conversation
        .loadPageData()
        .catch((error: unknown) => console.warn("Error loading the conversation:", error));
    }
    fetcher.start();
    composer.restore();
  });
  onPageHide(root, () => {
    fetcher.stop();
    scrolling.store();
  });
}

async function showSentMessage(conversation: Conversation, scrolling: MessageScrolling): Promise<void> {
  await raf();
  await raf();
  scrolling.scrollToBottom();
  // To answer a request is to accept it, so it changes from one list to the other.
  if (untrack(() => conversation.convo)?.status === "request") conversation.refresh();
}
