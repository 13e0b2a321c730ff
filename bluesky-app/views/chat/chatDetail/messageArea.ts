import { guard } from "lit-html/directives/guard.js";
import { getGroupConvoDetails } from "../../../core/dataHelpers.ts";
import type { ChatMessage } from "../../../core/wire.ts";
import { loadingTemplate } from "../../../ui/controls/loading.ts";
import type { PostPlugins } from "../../../ui/drawing/collaborators.ts";
import type { LoadMoreDetail } from "../../../ui/lists/infinite-scroll-container.ts";
import { Chunks, type MessageActions, messagesTemplate } from "../../../ui/messages/messages.ts";
import { convoErrorTemplate, isUnknownConvoError } from "../requestError.ts";
import type { Conversation } from "./conversation.ts";
import type { MessageScrolling } from "./scrolling.ts";
import type { ChatDetailState } from "./state.ts";

/** A whole page at once would hold the reader's scrolling for longer than a frame. */
const MESSAGES_PER_FRAME = 40;

interface Collaborators {
  conversation: Conversation;
  state: ChatDetailState;
  scrolling: MessageScrolling;
  actions: MessageActions;
  pluginService: PostPlugins;
}

/** The list of messages, or what stands in its place. */
export class MessageArea {
  readonly #with: Collaborators;
  readonly #chunks = new Chunks();
  #drawnCount = 0;
  oldestDrawnId: string | null = null;

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  template(): unknown {
    const { conversation, state, scrolling, actions, pluginService } = this.#with;
    const { error, messagePage: page, currentUserDid, convo, isOpen } = conversation;
    if (error && (!page || isUnknownConvoError(error))) {
      return convoErrorTemplate(error, "There was an error loading messages.");
    }
    if (!page || !currentUserDid) {
      return loadingTemplate();
    }
    const messages = this.#takeDrawn(page.messages);
    const isWhole = messages.length === page.messages.length;
    const loadingEnabled = state.$loadingEnabled.get();
    const profiles = conversation.$profiles.get();
    const activeMessageId = state.$activeMessageId.get();
    const paletteMessageId = state.$paletteMessageId.get();
    const inputs = [page, messages.length, convo, profiles, currentUserDid, loadingEnabled, isOpen];
    return guard([...inputs, activeMessageId, paletteMessageId], () =>
      messagesTemplate({
        messages,
        hasMore: Boolean(page.cursor) || !isWhole,
        loadingEnabled,
        convo,
        profiles,
        currentUserDid,
        isGroup: convo !== null && getGroupConvoDetails(convo) !== null,
        canReactNow: isOpen,
        activeMessageId,
        paletteMessageId,
        actions,
        chunks: this.#chunks,
        pluginService,
        onLoadMore: (event: CustomEvent<LoadMoreDetail>) => {
          if (page.cursor) void scrolling.handleLoadMore(event, () => conversation.loadOlderMessages());
        },
      }),
    );
  }

  /** The newest ones first; the others follow in the next frames. */
  #takeDrawn(messages: readonly ChatMessage[]): readonly ChatMessage[] {
    const { $drawnParts } = this.#with.state;
    const part = $drawnParts.get();
    const isPart = messages.length > this.#drawnCount + 1.5 * MESSAGES_PER_FRAME;
    const drawn = isPart ? messages.slice(0, this.#drawnCount + MESSAGES_PER_FRAME) : messages;
    if (isPart) requestAnimationFrame(() => $drawnParts.set(part + 1));
    this.#drawnCount = drawn.length;
    this.oldestDrawnId = drawn.at(-1)?.id ?? null;
    return drawn;
  }
}
