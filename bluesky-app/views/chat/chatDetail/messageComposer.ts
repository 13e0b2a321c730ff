import { isGroupConvo } from "../../../core/dataHelpers.ts";
import { showToast } from "../../../core/page/toasts.ts";
import { toKeptSubject } from "../../../core/pageLife/keptSubject.ts";
import {
  endsWithGap,
  getFacetsFromText,
  getLinkUrlsFromText,
  stripLeadingOrTrailingLink,
} from "../../../core/richText/facetHelpers.ts";
import { untrack } from "../../../core/signals.ts";
import { keepUnsent, raf, readUnsent, withTimeout } from "../../../core/utils.ts";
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
import { offerSignIn } from "../../../ui/modals/signInAgain.ts";
import {
  type ChatDetailState,
  type KeptStaging,
  type StagedRecord,
  type StagedRecordEmbed,
  type Unanswered,
  unsentTexts,
} from "./state.ts";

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

  get #chatInput(): ChatInput | null {
    return this.#options.root.querySelector<ChatInput>("chat-input");
  }

  focusChatInput(): void {
    this.#chatInput?.focus();
  }

  async setReply(message: MessageView | null): Promise<void> {
    if (!message) return;
    this.#stageReply(message);
    await raf();
    this.focusChatInput();
  }

  clearReply(): void {
    this.#stageReply(null);
  }

  #getStagedReply(): MessageView | null {
    return untrack(() => this.#options.state.$stagedReply.get());
  }
  #stageReply(message: MessageView | null): void {
    this.#options.state.$stagedReply.set(message);
    this.#keepStaging();
  }

  #getStagedEmbed(): StagedRecordEmbed | null {
    return untrack(() => this.#options.state.$stagedRecordEmbed.get());
  }
  #stageEmbed(embed: StagedRecordEmbed | null): void {
    this.#options.state.$stagedRecordEmbed.set(embed);
    this.#keepStaging();
  }

  #setUnanswered(unanswered: Unanswered | null): void {
    this.#unanswered = unanswered;
    this.#keepStaging();
  }

  #keepStaging(): void {
    const reply = this.#getStagedReply();
    const embedUrl = this.#getStagedEmbed()?.url;
    const rejectedLinks = [...this.rejectedRecordLinks];
    const unanswered = this.#unanswered;
    const kept: KeptStaging = { reply: toKeptSubject(reply), embedUrl, rejectedLinks, unanswered };
    const isEmpty = !reply && !embedUrl && !unanswered && rejectedLinks.length === 0;
    keepUnsent(`staged/${this.#options.convoId}`, isEmpty ? null : kept);
  }

  /** Goes on with the message that was being written on an earlier page of this conversation. */
  restore(): void {
    const { root, convoId } = this.#options;
    const field = root.querySelector<RichTextInput>("chat-input rich-text-input");
    const text = unsentTexts.get(convoId);
    // Empty when it is on its way.
    if (field?.text !== "" || text === "") return;
    const kept = readUnsent<KeptStaging>(`staged/${convoId}`);
    if (kept) {
      this.#unanswered = kept.unanswered;
      for (const link of kept.rejectedLinks) this.rejectedRecordLinks.add(link);
      this.#stageReply(kept.reply);
      if (kept.embedUrl) this.#loadEmbed(kept.embedUrl);
    }
    if (text) field.setText(text);
    this.handleNews();
  }

  handleComposerInput({ text, inputType }: ChatInputChangeDetail): void {
    unsentTexts.set(this.#options.convoId, text);
    const links = getLinkUrlsFromText(text);
    for (const link of this.rejectedRecordLinks) {
      if (!links.includes(link)) this.rejectedRecordLinks.delete(link);
    }
    // A link that is still being typed may stand for something else in a moment.
    const isCommitted = endsWithGap(text) || inputType === "insertFromPaste";
    if (!isCommitted || this.#getStagedEmbed()) return;
    const url = links.find((link) => !this.rejectedRecordLinks.has(link) && parseRecordLink(link));
    if (!url) return;
    this.#loadEmbed(url);
  }

  #loadEmbed(url: string): void {
    this.#stageEmbed({ url, record: null, status: "loading" });
    void this.loadStagedRecordEmbed(url);
  }

  async loadStagedRecordEmbed(url: string): Promise<void> {
    let loaded: StagedRecordEmbed;
    try {
      loaded = { url, record: await resolveRecordFromLink(url, this.#options), status: "ready" };
    } catch (error) {
      console.warn("Error loading record embed from link: ", error);
      loaded = { url, record: null, status: "error" };
    }
    if (this.#getStagedEmbed()?.url === url) this.#stageEmbed(loaded);
  }

  clearStagedRecordEmbed(): void {
    const staged = this.#getStagedEmbed();
    if (staged) this.rejectedRecordLinks.add(staged.url);
    this.#stageEmbed(null);
  }

  /** Nothing can be sent to a locked group, so nothing is kept for it. */
  clearStaged(): void {
    this.clearReply();
    this.#stageEmbed(null);
  }

  async handleSendMessage({ message, onSuccess }: ChatInputSendDetail): Promise<void> {
    const { $isSendingMessage } = this.#options.state;
    // The field learns of it a frame later, and a second Enter can be faster.
    if (untrack(() => $isSendingMessage.get())) return;
    $isSendingMessage.set(true);
    unsentTexts.hide(this.#options.convoId);
    const reply = this.#getStagedReply();
    const embedUrl = this.#getStagedEmbed()?.url;
    try {
      if (await this.#send(message, reply)) this.#makeReady({ replyId: reply?.id, embedUrl }, onSuccess);
    } catch (error) {
      if (!unsentTexts.get(this.#options.convoId)) unsentTexts.set(this.#options.convoId, message);
      console.error("Failed to send message", error);
      if (!offerSignIn(error)) showToast(getSendFailureText(error), { style: "error" });
    } finally {
      $isSendingMessage.set(false);
      void raf().then(() => this.#takeFocusBack());
    }
  }

  /** For the next message, which the user may be writing by now. */
  #makeReady({ replyId, embedUrl }: Pick<Unanswered, "replyId" | "embedUrl">, takeOutText: () => void): void {
    this.rejectedRecordLinks.clear();
    if (this.#getStagedReply()?.id === replyId) this.clearReply();
    if (this.#getStagedEmbed()?.url === embedUrl) this.#stageEmbed(null);
    takeOutText();
    void this.#options.onSent();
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
  async #send(typed: string, reply: MessageView | null): Promise<boolean> {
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
    const newestKnownMs = Math.max(0, ...this.#getMessages().map(({ sentAt }) => Date.parse(sentAt)));
    const earlier = this.#unanswered;
    // Before the answer: the page can be ended while it is on its way.
    this.#setUnanswered({ content, text, typed, replyId: reply?.id, embedUrl: staged?.url, newestKnownMs });
    try {
      const deliver = () => dataLayer.mutations.createMessage(convoId, outgoing);
      await deliver().catch(async (error: unknown) => {
        if (!(await this.#beginAgain(error))) throw error;
        await deliver();
      });
      this.#setUnanswered(null);
    } catch (error) {
      if (!isWithoutAnswer(error)) {
        this.#setUnanswered(earlier);
        throw error;
      }
      if (!(await this.#findUnanswered().catch(() => false))) throw error;
    }
    return true;
  }

  /** A conversation of two that was left on another device is there again as soon as it is asked for. */
  async #beginAgain(refusal: unknown): Promise<boolean> {
    if (!(refusal instanceof ApiError) || refusal.data?.error !== "InvalidConvo") return false;
    const { convoId, dataLayer } = this.#options;
    const { $convos, $currentUserDid } = dataLayer.derived;
    const convo = untrack(() => $convos.get(convoId));
    if (!convo || isGroupConvo(convo)) return false;
    const ownDid = untrack(() => $currentUserDid.get());
    const friend = convo.members.find(({ did }) => did !== ownDid);
    return friend !== undefined && (await dataLayer.requests.loadConvoForProfile(friend.did)) === convoId;
  }

  /** A message without an answer may turn up in the conversation later on: then it needs no second try. */
  handleNews(): void {
    const unanswered = this.#unanswered;
    if (!unanswered || !this.#isThere(unanswered)) return;
    this.#setUnanswered(null);
    const field = this.#chatInput;
    const { typed } = unanswered;
    if (field?.messageText.trim() === typed) this.#makeReady(unanswered, () => field.takeOut(typed));
  }

  #getMessages(): readonly ChatMessage[] {
    const { dataLayer, convoId } = this.#options;
    return untrack(() => dataLayer.derived.$hydratedConvoMessages.get(convoId)?.messages) ?? [];
  }

  #isThere({ newestKnownMs, text }: Unanswered): boolean {
    const ownDid = untrack(() => this.#options.dataLayer.derived.$currentUserDid.get());
    return this.#getMessages().some(
      (message) =>
        Date.parse(message.sentAt) > newestKnownMs &&
        "text" in message &&
        message.text === text &&
        message.sender.did === ownDid,
    );
  }

  /** Whether the message that got no answer has come through after all. */
  async #findUnanswered(): Promise<boolean> {
    await withTimeout(() => this.#options.checkForNews(), NEWS_LIMIT_MS);
    if (!this.#unanswered || !this.#isThere(this.#unanswered)) return false;
    this.#setUnanswered(null);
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
