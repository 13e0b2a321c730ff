import { showToast } from "../../../core/page/toasts.ts";
import {
  getFacetsFromText,
  getLinkUrlsFromText,
  stripLeadingOrTrailingLink,
} from "../../../core/richText/facetHelpers.ts";
import { untrack } from "../../../core/signals.ts";
import { raf, withTimeout } from "../../../core/utils.ts";
import type { ChatMessage, MessageView } from "../../../core/wire.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import { parseRecordLink, resolveRecordFromLink } from "../../../dataLayer/posting/embedHelpers.ts";
import type {
  ChatInput,
  ChatInputChangeDetail,
  ChatInputSendDetail,
} from "../../../dialogs/chat/chat-input.ts";
import type { RichTextInput } from "../../../dialogs/text-input/rich-text-input.ts";
import { ApiError, getServerMessage, SignedOutError } from "../../../network/api.ts";
import type { IdentityResolver } from "../../../network/atproto.ts";
import { type ChatDetailState, type StagedRecord, type StagedRecordEmbed, unsentTexts } from "./state.ts";

interface Options {
  root: HTMLElement;
  convoId: string;
  dataLayer: DataLayer;
  identityResolver: IdentityResolver;
  state: ChatDetailState;
  /** Asks at once for what is new in the conversation. */
  checkForNews: () => Promise<void>;
  onSent: () => unknown;
}

/** A message that got no answer: it may have arrived all the same. */
interface Unanswered {
  /** All that makes it this message and no other. */
  content: string;
  text: string;
  /** What stood in the field. */
  typed: string;
  /** The messages that were there before. */
  knownIds: ReadonlySet<string>;
  /** Makes the field ready for the next message. */
  onArrived: () => void;
}

/** A server that has just left a message unanswered may do the same with the question for news. */
const NEWS_LIMIT_MS = 5000;

const isWithoutAnswer = (error: unknown): boolean => !(error instanceof ApiError) || error.status >= 500;

function getSendFailureText(error: unknown): string {
  if (error instanceof SignedOutError) return error.message;
  const own = error instanceof Error ? error.message : "";
  const message = error instanceof ApiError ? (error.data?.message ?? own) : own;
  if (/block between recipient and sender/i.test(message)) {
    return "Can't send: block between you and recipient";
  }
  // Whoever isn't told that the chat is closed to them tries again and again.
  const reason = error instanceof ApiError && error.status < 500 && getServerMessage(error);
  return `Failed to send message${reason ? ` (${reason})` : ""}`;
}

/** The next message: what it answers, the card that it carries, and its sending. */
export class MessageComposer {
  /** Links whose card the user took away; they stay plain for as long as they stand in the text. */
  readonly rejectedRecordLinks = new Set<string>();
  readonly #options: Options;
  #unanswered: Unanswered | null = null;

  constructor(options: Options) {
    this.#options = options;
  }

  focusChatInput(): void {
    this.#options.root.querySelector<ChatInput>("chat-input")?.focus();
  }

  async setReply(message: MessageView | null): Promise<void> {
    if (!message) return;
    this.#options.state.$stagedReply.set(message);
    await raf();
    this.focusChatInput();
  }

  clearReply(): void {
    this.#options.state.$stagedReply.set(null);
  }

  #getStagedEmbed(): StagedRecordEmbed | null {
    return untrack(() => this.#options.state.$stagedRecordEmbed.get());
  }

  /** What was typed on an earlier page of this conversation. */
  restoreText(): void {
    const field = this.#options.root.querySelector<RichTextInput>("chat-input rich-text-input");
    const text = unsentTexts.get(this.#options.convoId);
    if (text && field?.text === "") field.setText(text);
  }

  handleComposerInput({ text, inputType }: ChatInputChangeDetail): void {
    unsentTexts.set(this.#options.convoId, text);
    const links = getLinkUrlsFromText(text);
    for (const link of this.rejectedRecordLinks) {
      if (!links.includes(link)) this.rejectedRecordLinks.delete(link);
    }
    // A link that is still being typed may stand for something else in a moment.
    const isCommitted = text.endsWith(" ") || text.endsWith("\n") || inputType === "insertFromPaste";
    if (!isCommitted || this.#getStagedEmbed()) return;
    const url = links.find((link) => !this.rejectedRecordLinks.has(link) && parseRecordLink(link));
    if (!url) return;
    this.#options.state.$stagedRecordEmbed.set({ url, record: null, status: "loading" });
    void this.loadStagedRecordEmbed(url);
  }

  async loadStagedRecordEmbed(url: string): Promise<void> {
    const { $stagedRecordEmbed } = this.#options.state;
    let loaded: StagedRecordEmbed;
    try {
      loaded = { url, record: await resolveRecordFromLink(url, this.#options), status: "ready" };
    } catch (error) {
      console.warn("Error loading record embed from link: ", error);
      loaded = { url, record: null, status: "error" };
    }
    if (this.#getStagedEmbed()?.url === url) $stagedRecordEmbed.set(loaded);
  }

  clearStagedRecordEmbed(): void {
    const staged = this.#getStagedEmbed();
    if (staged) this.rejectedRecordLinks.add(staged.url);
    this.#options.state.$stagedRecordEmbed.set(null);
  }

  /** Nothing can be sent to a locked group, so nothing is kept for it. */
  clearStaged(): void {
    this.clearReply();
    this.#options.state.$stagedRecordEmbed.set(null);
  }

  async handleSendMessage({ message, onSuccess }: ChatInputSendDetail): Promise<void> {
    const { $isSendingMessage, $stagedReply, $stagedRecordEmbed } = this.#options.state;
    // The field learns of it a frame later, and a second Enter can be faster.
    if (untrack(() => $isSendingMessage.get())) return;
    $isSendingMessage.set(true);
    // A page of this conversation that is opened meanwhile must not offer it once more.
    unsentTexts.delete(this.#options.convoId);
    const reply = untrack(() => $stagedReply.get());
    const embedUrl = this.#getStagedEmbed()?.url;
    const onArrived = () => {
      // By now the user may be writing the next message.
      if (untrack(() => $stagedReply.get()) === reply) $stagedReply.set(null);
      if (this.#getStagedEmbed()?.url === embedUrl) $stagedRecordEmbed.set(null);
      this.rejectedRecordLinks.clear();
      onSuccess();
      void this.#options.onSent();
    };
    try {
      if (await this.#send(message, reply, onArrived)) onArrived();
    } catch (error) {
      if (!unsentTexts.get(this.#options.convoId)) unsentTexts.set(this.#options.convoId, message);
      console.error("Failed to send message", error);
      showToast(getSendFailureText(error), { style: "error" });
    } finally {
      $isSendingMessage.set(false);
      void raf().then(() => this.#takeFocusBack());
    }
  }

  /**
   * The send button could not hold the focus while it was disabled. Whoever writes beside the conversation by now
   * keeps it.
   */
  #takeFocusBack(): void {
    const { activeElement } = document;
    const isElsewhere = activeElement !== document.body && !this.#options.root.contains(activeElement);
    if (!isElsewhere) this.focusChatInput();
  }

  /** False when there was nothing to send. */
  async #send(typed: string, reply: MessageView | null, onArrived: () => void): Promise<boolean> {
    const { convoId, dataLayer, identityResolver } = this.#options;
    const staged = this.#getStagedEmbed();
    const record = staged && (staged.record ?? (await this.#resolveAgain(staged.url)));
    if (staged && !record && !typed.trim()) {
      showToast("Couldn't load embed", { style: "error" });
      return false;
    }
    const text = staged && record ? stripLeadingOrTrailingLink(typed, staged.url) : typed;
    const content = JSON.stringify([text, record?.uri, reply?.id]);
    if (this.#unanswered?.content === content && (await this.#findUnanswered())) return true;
    const outgoing = {
      text,
      facets: await getFacetsFromText(text, identityResolver),
      replyTo: reply && { messageId: reply.id },
      embed: record && {
        $type: "app.bsky.embed.record" as const,
        record: { uri: record.uri, cid: record.cid },
      },
    };
    const knownIds = new Set(this.#getMessages().map(({ id }) => id));
    try {
      await dataLayer.mutations.createMessage(convoId, outgoing);
      this.#unanswered = null;
    } catch (error) {
      if (!isWithoutAnswer(error)) throw error;
      this.#unanswered = { content, text, typed, knownIds, onArrived };
      if (!(await this.#findUnanswered().catch(() => false))) throw error;
    }
    return true;
  }

  /** A message without an answer may turn up in the conversation later on: then it needs no second try. */
  handleNews(): void {
    const unanswered = this.#unanswered;
    if (!unanswered || !this.#isThere(unanswered)) return;
    this.#unanswered = null;
    const field = this.#options.root.querySelector<ChatInput>("chat-input");
    if (field?.messageText.trim() === unanswered.typed) unanswered.onArrived();
  }

  #getMessages(): readonly ChatMessage[] {
    const { dataLayer, convoId } = this.#options;
    return untrack(() => dataLayer.derived.$hydratedConvoMessages.get(convoId)?.messages) ?? [];
  }

  #isThere({ knownIds, text }: Unanswered): boolean {
    const ownDid = untrack(() => this.#options.dataLayer.derived.$currentUserDid.get());
    return this.#getMessages().some(
      (message) =>
        !knownIds.has(message.id) &&
        "text" in message &&
        message.text === text &&
        message.sender.did === ownDid,
    );
  }

  /** Whether the message that got no answer has come through after all. */
  async #findUnanswered(): Promise<boolean> {
    await withTimeout(() => this.#options.checkForNews(), NEWS_LIMIT_MS);
    if (!this.#unanswered || !this.#isThere(this.#unanswered)) return false;
    this.#unanswered = null;
    return true;
  }

  async #resolveAgain(url: string): Promise<StagedRecord | null> {
    try {
      return await resolveRecordFromLink(url, this.#options);
    } catch (error) {
      console.warn("Error resolving record embed at send: ", error);
      return null;
    }
  }
}
