/*
 * Draws one conversation and keeps it up to date while the page is shown. After the checks of
 * sign-in and scope, helpers for fetching, scrolling, composing and reactions are made around one
 * shared state, and effects draw again when the signals they read change. Loading and polling
 * start with each showing of the page, and hiding it stops the polling and stores the scroll
 * position. Long lists are drawn in parts over several frames; the count and the oldest id of what
 * is drawn pass from one draw to the next, so that scrolling can be told when the old end has
 * grown.
 */
import { html, nothing, render } from "lit-html";
import { cache } from "lit-html/directives/cache.js";
import { guard } from "lit-html/directives/guard.js";
import { ref } from "lit-html/directives/ref.js";
import { ApiError } from "../api.ts";
import "../components/chat-input.ts";
import "../components/emoji-picker-dialog.ts";
import type { ChatInputChangeDetail, ChatInputSendDetail } from "../components/chat-input.ts";
import type { LoadMoreDetail } from "../components/infinite-scroll-container.ts";
import "../components/reactions-dialog.ts";
import { CHAT_MESSAGES_PAGE_SIZE } from "../config.ts";
import { getGroupConvoDetails } from "../dataHelpers.ts";
import { trackKeyboardInset } from "../keyboardInset.ts";
import { confirmModal } from "../modals/confirmModal.ts";
import { bindActive, bindPageTitle, onPageHide, onPageShow, pageEffect } from "../router.ts";
import { Signal, untrack } from "../signals.ts";
import { Chunks, getMemberProfile, messagesTemplate } from "../templates/messages.ts";
import { showToast } from "../toasts.ts";
import { raf } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";
import type { ChatMessage, ConvoView } from "../wire.ts";
import { convoErrorTemplate, isUnknownConvoError } from "./chat/requestError.ts";
import { messageReplyPreviewTemplate, stagedEmbedPreviewTemplate } from "./chatDetail/composerTemplates.ts";
import { chatHeaderTemplate } from "./chatDetail/header.ts";
import { MessageComposer } from "./chatDetail/messageComposer.ts";
import { MessageFetcher } from "./chatDetail/messageFetcher.ts";
import { MessageInteractions } from "./chatDetail/messageInteractions.ts";
import { bindReadMark } from "./chatDetail/readMark.ts";
import { MessageScrolling } from "./chatDetail/scrolling.ts";
import { ChatDetailState } from "./chatDetail/state.ts";
import { onRecovery } from "./shared/recovery.ts";

/** A whole page at once would hold the reader's scrolling for longer than a frame. */
const MESSAGES_PER_FRAME = 40;

/** Profiles are put together anew with every message; the list of messages need not follow when they are the same. */
const haveSameContent = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

/** One conversation. */
export async function chatDetailView({ root, router, params, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, chatNotificationService, identityResolver, pluginService } = context;
  await auth.requireAuth();
  // Asked once, before anything is drawn; each draw hands the same answer to the header.
  const canViewGroupDetails = await auth.hasScope("rpc:chat.bsky.convo.getConvoMembers");
  const { derived, declarative, requests, mutations } = dataLayer;
  const convoId = params.convoId ?? "";

  const state = new ChatDetailState("chatDetailView");
  const fetcher = new MessageFetcher(dataLayer, convoId);
  const scrolling = new MessageScrolling(root);
  const chunks = new Chunks();
  const composer = new MessageComposer({
    root,
    convoId,
    dataLayer,
    identityResolver,
    state,
    checkForNews: () => fetcher.poll(),
    // Two frames go by before the scroll, to give the list time to draw the sent message;
    // scrolling at once could end at the old bottom.
    onSent: async () => {
      await raf();
      await raf();
      scrolling.scrollToBottom();
      // To answer a request is to accept it, so it changes from one list to the other.
      if (untrack(() => derived.$convos.get(convoId))?.status === "request") refreshConvo();
    },
  });
  const interactions = new MessageInteractions({
    root,
    convoId,
    dataLayer,
    state,
    setReply: (message) => composer.setReply(message),
  });

  // While the content is equal the computed signal keeps its former object, so the `guard` around
  // the messages sees the same reference and skips its work.
  const $profiles = new Signal.Computed(() => derived.$convoProfiles.get(convoId), {
    equals: haveSameContent,
  });
  // Statuses are kept per request and conversation: for the id "c" the key is "loadConvo-c". The
  // recovery below uses the same form.
  const getStatus = (name: string) => requests.statusStore.$statuses.get(`${name}-${convoId}`);
  const getCurrentUserDid = () => derived.$currentUser.get()?.did ?? null;
  // A conversation without group details counts as unlocked. In a group, every status but
  // "unlocked" locks it, a missing one included.
  const isLocked = (convo: ConvoView | null) => {
    const group = convo && getGroupConvoDetails(convo);
    return Boolean(group) && group?.lockStatus !== "unlocked";
  };

  const loadMessages = ({ reload = false } = {}) =>
    requests.loadConvoMessages(convoId, { reload, limit: CHAT_MESSAGES_PAGE_SIZE });

  // Runs beside whatever called it: nobody waits for it, and a failure ends in the log instead of
  // reaching the caller.
  function refreshConvo(): void {
    requests
      .loadConvo(convoId)
      .catch((error: unknown) => console.warn("Error updating the conversation:", error));
  }

  // The messages wait for the conversation. If `ensureConvo` rejects, they are not asked for, and
  // the error goes on to whoever called.
  async function loadPageData(): Promise<void> {
    // What is stored may not know of messages that have come since.
    if (untrack(() => derived.$convos.get(convoId))) refreshConvo();
    await declarative.ensureConvo(convoId);
    await loadMessages({ reload: true });
  }

  /** Tells whether the page has come; a refusal is only recorded. */
  async function loadOlderMessages(): Promise<boolean> {
    try {
      await loadMessages();
      // That the call resolved doesn't prove success, so the recorded status decides. The answer
      // goes to `scrolling.handleLoadMore`, which started the load.
      return !untrack(() => getStatus("loadConvoMessages").error);
    } catch (error) {
      console.error("Error loading older messages:", error);
      return false;
    }
  }

  async function handleToggleMute(convo: ConvoView, muted: boolean): Promise<void> {
    // The header reads this flag through `draw`; `finally` takes it back after success and failure
    // alike, or the control would stay in its saving state.
    state.$isMuteSaving.set(true);
    try {
      await mutations.setConvoMuted(convo, muted);
      showToast(muted ? "Conversation muted" : "Conversation unmuted");
    } catch (error) {
      console.error("Failed to change the muting of a conversation", error);
      showToast(`Failed to ${muted ? "mute" : "unmute"} conversation`, { style: "error" });
    } finally {
      state.$isMuteSaving.set(false);
    }
  }

  async function handleLeave(convo: ConvoView): Promise<void> {
    const hasLeft = await confirmModal(
      "Are you sure you want to leave this conversation? It will be removed from your inbox.",
      {
        title: "Leave conversation",
        confirmButtonText: "Leave conversation",
        confirmButtonStyle: "danger",
        pendingText: "Leaving",
        onConfirm: async () => {
          try {
            await mutations.leaveConvo(convo);
          } catch (error) {
            // A conversation the service no longer knows gets its own message and stays out of the
            // error log, as it is an expected outcome.
            const isGone = error instanceof ApiError && isUnknownConvoError(error);
            if (!isGone) console.error("Could not leave conversation", error);
            showToast(isGone ? "Conversation not found." : "Could not leave conversation", {
              style: "error",
            });
            // Thrown on so that the dialog hears of the failure; swallowed here, it would look
            // like a successful leave, and the reader would be taken to the list.
            throw error;
          }
        },
      },
    );
    if (!hasLeft) return;
    void router.go("/messages");
    showToast("Left conversation");
  }

  // Plain variables, not signals: `takeDrawn` writes them in the middle of a draw, and that must
  // not cause another one.
  let drawnCount = 0;
  let oldestDrawnId: string | null = null;
  /** The newest ones first; the others follow in the next frames. */
  function takeDrawn(messages: readonly ChatMessage[]): readonly ChatMessage[] {
    // Read even when the whole list fits, so that `draw` depends on it; raising it in a later
    // frame is what brings the next part.
    const part = state.$drawnParts.get();
    // A rest of up to 60 is drawn in one go, which avoids a tiny last part. With nothing drawn
    // yet, 101 messages come as 40, 80, 101, while 100 come as 40, then 100.
    const isPart = messages.length > drawnCount + 1.5 * MESSAGES_PER_FRAME;
    const drawn = isPart ? messages.slice(0, drawnCount + MESSAGES_PER_FRAME) : messages;
    // Two draws within the same part both set the same next number, so the second frame changes
    // nothing.
    if (isPart) requestAnimationFrame(() => state.$drawnParts.set(part + 1));
    drawnCount = drawn.length;
    oldestDrawnId = drawn.at(-1)?.id ?? null;
    return drawn;
  }

  function mainTemplate(convo: ConvoView | null, canReactNow: boolean): unknown {
    const page = derived.$hydratedConvoMessages.get(convoId);
    const error = getStatus("loadConvo").error ?? getStatus("loadConvoMessages").error;
    // While messages are there to show, an ordinary failure doesn't push them off the screen. An
    // unknown conversation does, since what is stored of it no longer counts.
    if (error && (!page || isUnknownConvoError(error))) {
      return convoErrorTemplate(error, "There was an error loading messages.");
    }
    const currentUserDid = getCurrentUserDid();
    if (!page || !currentUserDid) {
      return html`<div class="loading"><div class="spinner" role="status" aria-label="Loading"></div></div>`;
    }
    const messages = takeDrawn(page.messages);
    // While a part is missing, `hasMore` stays true even without a cursor, so the list doesn't
    // claim to be at its end.
    const isWhole = messages.length === page.messages.length;
    const loadingEnabled = state.$loadingEnabled.get();
    const profiles = $profiles.get();
    const activeMessageId = state.$activeMessageId.get();
    const paletteMessageId = state.$paletteMessageId.get();
    // Whatever the list is drawn from has to be among these values, or it would go stale. The
    // length is there because `page` stays the same object while more of it gets drawn. The
    // signals are read before the `guard`: reads inside its callback would be missing from runs
    // that skip it, and the effect would stop following them.
    const inputs = [page, messages.length, convo, profiles, currentUserDid, loadingEnabled, canReactNow];
    return guard([...inputs, activeMessageId, paletteMessageId], () =>
      messagesTemplate({
        messages,
        hasMore: Boolean(page.cursor) || !isWhole,
        loadingEnabled,
        convo,
        profiles,
        currentUserDid,
        isGroup: convo !== null && getGroupConvoDetails(convo) !== null,
        canReactNow,
        activeMessageId,
        paletteMessageId,
        actions: interactions,
        chunks,
        pluginService,
        onLoadMore: (event: CustomEvent<LoadMoreDetail>) => {
          // Without a cursor there is nothing to fetch; the event may have come just because a
          // part is still waiting to be drawn.
          if (page.cursor) void scrolling.handleLoadMore(event, loadOlderMessages);
        },
      }),
    );
  }

  function composerTemplate(): unknown {
    // These reads make `draw` follow the staged reply, the staged embed and the sending flag. The
    // field is disabled while sending and until the messages are there.
    const stagedReply = state.$stagedReply.get();
    const stagedEmbed = state.$stagedRecordEmbed.get();
    const isSending = state.$isSendingMessage.get();
    return html`${
      stagedReply
        ? messageReplyPreviewTemplate({
            staged: stagedReply,
            senderProfile: getMemberProfile($profiles.get(), stagedReply.sender.did),
            onClear: () => composer.clearReply(),
          })
        : nothing
    }
    ${
      stagedEmbed
        ? stagedEmbedPreviewTemplate({
            staged: stagedEmbed,
            pluginService,
            onClear: () => composer.clearStagedRecordEmbed(),
          })
        : nothing
    }
    <chat-input
      ?has-embed=${stagedEmbed !== null}
      ?disabled=${isSending || !derived.$hydratedConvoMessages.get(convoId)}
      ?loading=${isSending}
      @send=${(event: CustomEvent<ChatInputSendDetail>) => composer.handleSendMessage(event.detail)}
      @input-change=${(event: CustomEvent<ChatInputChangeDetail>) => composer.handleComposerInput(event.detail)}
    ></chat-input>`;
  }

  /** Cached: what was typed comes back with the field when the group is unlocked again. */
  function inputAreaTemplate(convo: ConvoView | null): unknown {
    if (!isLocked(convo)) return composerTemplate();
    // Decides the wording alone; the field is gone under either kind of lock.
    const hasEnded = convo && getGroupConvoDetails(convo)?.lockStatus === "locked-permanently";
    return html`<p class="chat-notice">
      ${hasEnded ? "This chat has ended." : "This chat is locked. New messages can't be sent."}
    </p>`;
  }

  function reactionsDialogTemplate(): unknown {
    // The id is also the switch of the dialog: setting it opens the dialog with the next draw, and
    // closing sets it back to null.
    const messageId = state.$reactionsDialogMessageId.get();
    const currentUserDid = getCurrentUserDid();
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
    const convo = derived.$convos.get(convoId);
    // Reactions need a known conversation that is neither disabled nor locked; while it is still
    // loading, `convo` is null and they are off.
    const canReactNow = convo !== null && convo.status !== "disabled" && !isLocked(convo);
    // Taken before the template is built, because `mainTemplate` runs while the literal is
    // evaluated and `takeDrawn` then overwrites `oldestDrawnId`.
    const previousOldestId = oldestDrawnId;
    const template = html`<div class="chat-detail">
      ${chatHeaderTemplate({
        convoId,
        convo,
        currentUserDid: getCurrentUserDid(),
        canViewGroupDetails,
        isMuteSaving: state.$isMuteSaving.get(),
        router,
        onToggleMute: handleToggleMute,
        onLeave: handleLeave,
      })}
      <main>${mainTemplate(convo, canReactNow)}</main>
      <div class="chat-input-area" ${ref(scrolling.watchInputArea)}>${cache(inputAreaTemplate(convo))}</div>
      ${reactionsDialogTemplate()}
    </div>`;
    // The second argument says whether the old end changed. Going from 40 to 80 drawn messages
    // changes the oldest id; a new message in a fully drawn list leaves it alone.
    scrolling.keepInView(() => render(template, root), oldestDrawnId !== previousOldestId);
    scrolling.attachScrollListener();
    scrolling.settle();
  }

  let initialLoad = true;
  let newestMessageId: string | null = null;
  /** A reader at the end of the list follows what comes. */
  function followNewest(): void {
    const page = derived.$hydratedConvoMessages.get(convoId);
    // Leaving here keeps `initialLoad` true, so the first run that has messages, reader and
    // conversation together counts as the initial one.
    if (!page || !getCurrentUserDid() || !derived.$convos.get(convoId)) return;
    const newest = page.messages[0]?.id ?? null;
    // The list is newest first, so older pages added at its end leave this id unchanged and don't
    // count as news.
    const isNews = newest !== newestMessageId;
    newestMessageId = newest;
    if (initialLoad) {
      initialLoad = false;
      // Waits a frame so that the messages can be drawn first. Loading of older ones is enabled
      // after the jump to the bottom; before it, the top of the list could be in view and ask for
      // a page at once.
      requestAnimationFrame(() => {
        scrolling.pinScrollToBottom();
        state.$loadingEnabled.set(true);
      });
    } else if (isNews && scrolling.wasAtBottom) {
      requestAnimationFrame(() => scrolling.scrollToBottom());
    }
  }

  bindPageTitle(root, () => "Chat");
  // No name: the log of what caused a run would look at every message.
  pageEffect(root, draw);
  pageEffect(root, followNewest);
  // `loadPageData` gives up before the messages when the conversation fails, so they have to be
  // asked for once it has come after all.
  onRecovery(root, requests, `loadConvo-${convoId}`, () => loadMessages({ reload: true }));
  pageEffect(root, () => {
    // With nothing staged the conversation isn't read, and the effect doesn't run for its changes.
    // A lock that comes while a reply or an embed is staged drops them.
    if (!state.$stagedReply.get() && !state.$stagedRecordEmbed.get()) return;
    const convo = derived.$convos.get(convoId);
    if (isLocked(convo) || convo?.status === "disabled") composer.clearStaged();
  });
  bindReadMark(root, { convoId, dataLayer, chatNotificationService });
  // Does nothing until the page has been active, so the callback below can call it in any case. It
  // is called through a function, which picks up the latest value and not this first one.
  let stopTracking = () => {};
  bindActive(
    root,
    () => {
      stopTracking = trackKeyboardInset(root);
    },
    () => stopTracking(),
  );
  root.addEventListener("click", (event) => interactions.handleRootClick(event));
  onPageShow(root, ({ action, scrollY }) => {
    if (action === "restore") {
      window.scrollTo({ top: scrollY, behavior: "instant" });
      scrolling.restore();
    } else {
      scrolling.scrollToBottom();
    }
    // Who has left the conversation and comes back through history must hear that it is gone.
    if (action !== "restore" || !untrack(() => derived.$convos.get(convoId))) {
      loadPageData().catch((error: unknown) => console.warn("Error loading the conversation:", error));
    }
    // Runs on every showing, also when a restored page skips loading, so messages sent meanwhile
    // can still come in.
    fetcher.start();
  });
  onPageHide(root, () => {
    fetcher.stop();
    // The counterpart of `scrolling.restore`, which the "restore" branch calls on the way back.
    scrolling.store();
  });
}
