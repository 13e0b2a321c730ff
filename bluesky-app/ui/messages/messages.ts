import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import "../lists/infinite-scroll-container.ts";
import { getSystemMessageDisplayText } from "../../core/dataHelpers.ts";
import { cornerDownRightIconTemplate, emojiIconTemplate, moreMenuIconTemplate } from "../../core/icons.ts";
import { classnames, isOnlyEmoji, unique } from "../../core/utils.ts";
import type { ChatMessage, ConvoView, MessageView, SystemMessageView } from "../../core/wire.ts";
import type { PostPlugins } from "../drawing/collaborators.ts";
import { drawEach } from "../drawing/drawEach.ts";
import type { LoadMoreDetail } from "../lists/infinite-scroll-container.ts";
import { avatarTemplate } from "../people/avatar.ts";
import { postEmbedTemplate } from "../posts/postEmbed.ts";
import { richTextTemplate } from "../text/richText.ts";
import type { Chunks, Row } from "./chunks.ts";
import {
  formatTime,
  getDayName,
  groupMessageGroupsByDay,
  groupMessages,
  type MessageDay,
  type SenderGroup,
} from "./grouping.ts";
import { chatEmptyTemplate, chatInfoPanelTemplate } from "./infoPanel.ts";
import {
  type ConvoProfile,
  getMemberName,
  getMemberProfile,
  getRepliedDid,
  getReplyQuotePreviewText,
  type RepliedMessage,
} from "./people.ts";
import { reactionBubblesTemplate, reactionPaletteTemplate } from "./reactionBubbles.ts";

export { Chunks } from "./chunks.ts";
export { type ConvoProfile, getMemberProfile, getReplyQuotePreviewText } from "./people.ts";

/** What the screen does with the messages that it shows. */
export interface MessageActions {
  handleMessageClick(messageId: string): unknown;
  handleEmojiTriggerClick(messageId: string): unknown;
  openMessageContextMenu(event: Event, options: { message: MessageView }): unknown;
  scrollToAndHighlightMessage(messageId: string): unknown;
  openReactions(messageId: string): unknown;
  handleEmojiSelect(emoji: string, messageId: string, currentUserDid: string): unknown;
  handleReactionRemove(emoji: string, messageId: string, currentUserDid: string): unknown;
  clearMessageSelection(): unknown;
}

interface Surroundings {
  convo: ConvoView | null;
  profiles: readonly ConvoProfile[];
  currentUserDid: string;
  isGroup: boolean;
  canReactNow: boolean;
  activeMessageId: string | null;
  paletteMessageId: string | null;
  actions: MessageActions;
  pluginService: PostPlugins;
}
interface MessagesOptions extends Surroundings {
  /** Newest first, as the conversation is stored. */
  messages: readonly ChatMessage[];
  loadingEnabled: boolean;
  hasMore: boolean;
  onLoadMore: (event: CustomEvent<LoadMoreDetail>) => unknown;
  /** The same in every drawing of one conversation. */
  chunks: Chunks;
}

const isEmojiOnlyMessage = ({ text, facets }: Pick<MessageView, "text" | "facets">): boolean =>
  isOnlyEmoji(text) && !facets?.length;

const getKey = ({ key }: { key: string }) => key;

/** A click that only the clicked thing hears of. */
const only = (act: (event: Event) => unknown) => (event: Event) => {
  event.stopPropagation();
  act(event);
};

function messageDayTitleTemplate({ day, startTime }: { day: string; startTime: string }): TemplateResult {
  const name = day === "Today" ? html`<strong>${day}</strong>` : day;
  return html`<h2 class="message-day-title">${name} at ${formatTime(startTime)}</h2>`;
}

function systemMessageTemplate({
  message,
  profiles,
}: {
  message: SystemMessageView;
  profiles: readonly ConvoProfile[];
}): TemplateResult {
  const { data } = message;
  const did = data && "member" in data ? data.member?.did : null;
  const memberName = getMemberName(profiles, did, "") || null;
  return html`<div class="system-message">${getSystemMessageDisplayText(message, { memberName })}</div>`;
}

interface ReplyOptions {
  replyTo: RepliedMessage;
  profiles: readonly ConvoProfile[];
  actions: MessageActions;
}

function jumpTo({ replyTo, actions }: ReplyOptions): (event: Event) => void {
  return only(() => {
    if ("id" in replyTo) actions.scrollToAndHighlightMessage(replyTo.id);
  });
}

function messageReplyCaptionTemplate({
  senderDid,
  currentUserDid,
  ...reply
}: ReplyOptions & { senderDid: string; currentUserDid: string }): TemplateResult {
  const { replyTo, profiles } = reply;
  const repliedDid = getRepliedDid(replyTo);
  const isOwn = senderDid === currentUserDid;
  const replied =
    repliedDid === currentUserDid
      ? isOwn
        ? "yourself"
        : "you"
      : getMemberName(profiles, repliedDid, "someone");
  const replier = isOwn ? "You" : getMemberName(profiles, senderDid, "Someone");
  return html`<button type="button" class="message-reply-caption" @click=${jumpTo(reply)}>
    ${cornerDownRightIconTemplate()}<span>${replier} replied to ${replied}</span>
  </button>`;
}

function messageReplyQuoteTemplate(reply: ReplyOptions): TemplateResult {
  const { text, muted } = getReplyQuotePreviewText(reply.replyTo);
  const name = getMemberName(reply.profiles, getRepliedDid(reply.replyTo), "Unknown");
  return html`<button type="button" class="message-reply-quote" @click=${jumpTo(reply)}>
    <strong dir="auto">${name}</strong>
    <span class=${classnames("message-reply-text", { muted })} dir="auto">${text}</span>
  </button>`;
}

interface MessageOptions extends Omit<Surroundings, "activeMessageId" | "paletteMessageId"> {
  message: MessageView;
  isCurrentUser: boolean;
  showAvatar: boolean;
  author: ConvoProfile | null;
  isPaletteOpen: boolean;
}

function messageBubbleTemplate({
  message,
  profiles,
  actions,
}: MessageOptions): TemplateResult | typeof nothing {
  const { text, facets, replyTo } = message;
  if (!text) return nothing;
  const isEmojiOnly = isEmojiOnlyMessage(message);
  return html`<div class=${classnames("message-bubble", { "emoji-only": isEmojiOnly })}>
    ${replyTo && !isEmojiOnly ? messageReplyQuoteTemplate({ replyTo, profiles, actions }) : nothing}
    ${richTextTemplate({ text, facets, truncateUrls: true })}
  </div>`;
}

function messageButtonsTemplate({ message, actions }: MessageOptions): TemplateResult {
  return html`<div class="message-buttons">
    <button
      type="button"
      class="icon-button"
      aria-label="React to message"
      @click=${only(() => actions.handleEmojiTriggerClick(message.id))}
    >
      ${emojiIconTemplate()}
    </button>
    <button
      type="button"
      class="icon-button"
      aria-label="Message actions"
      aria-haspopup="menu"
      @click=${only((event) => actions.openMessageContextMenu(event, { message }))}
    >
      ${moreMenuIconTemplate()}
    </button>
  </div>`;
}

function messageTemplate(options: MessageOptions): TemplateResult {
  const { message, isCurrentUser, showAvatar, author, actions, currentUserDid, isGroup, profiles } = options;
  const { id, embed } = message;
  const avatar = showAvatar
    ? author
      ? avatarTemplate({ author })
      : html`<div class="avatar-placeholder"></div>`
    : nothing;
  return html`<div class="message-line" @click=${() => actions.handleMessageClick(id)}>
      ${isCurrentUser ? nothing : html`<div class="message-avatar">${avatar}</div>`}
      <div class="message-content">
        ${
          embed
            ? html`<div class="message-embed">
                ${postEmbedTemplate({
                  embed: embed as Parameters<typeof postEmbedTemplate>[0]["embed"],
                  isAuthenticated: true,
                  currentConvoId: options.convo?.id ?? null,
                  pluginService: options.pluginService,
                })}
              </div>`
            : nothing
        }
        ${messageBubbleTemplate(options)}
        ${reactionBubblesTemplate({
          message,
          currentUserDid,
          isGroup,
          profiles,
          onClick: () => actions.openReactions(id),
        })}
      </div>
      ${options.canReactNow ? messageButtonsTemplate(options) : nothing}
    </div>
    ${
      options.isPaletteOpen
        ? reactionPaletteTemplate({
            message,
            currentUserDid,
            onSelect: (emoji) => actions.handleEmojiSelect(emoji, id, currentUserDid),
            onRemove: (emoji) => {
              actions.handleReactionRemove(emoji, id, currentUserDid);
              actions.clearMessageSelection();
            },
          })
        : nothing
    }`;
}

/**
 * The rows of one sender group. It has no element of its own, and neither has a day: older messages would move rows
 * from one into another. What belongs to the whole group stands in its first and its last row.
 */
function messageGroupTemplate({ group, ...options }: Surroundings & { group: SenderGroup }): Row[] {
  const { activeMessageId, paletteMessageId, ...surroundings } = options;
  const { profiles, canReactNow, isGroup, currentUserDid, actions } = surroundings;
  const { isCurrentUser, senderDid, messages } = group;
  const last = messages.length - 1;
  const createRow = (message: MessageView, position: number): Row => {
    const isFirst = position === 0;
    const isLast = position === last;
    const isActive = message.id === activeMessageId;
    const isPaletteOpen = message.id === paletteMessageId;
    const draw = () => {
      const { replyTo } = message;
      const author = getMemberProfile(profiles, senderDid);
      const isNamed = isFirst && isGroup && !isCurrentUser && !replyTo && !isEmojiOnlyMessage(message);
      return html`<div
        class=${classnames("message-row", isCurrentUser ? "sent" : "received", {
          first: isFirst,
          last: isLast,
          active: isActive,
        })}
        data-message-id=${message.id}
      >
        ${replyTo ? messageReplyCaptionTemplate({ replyTo, profiles, actions, senderDid, currentUserDid }) : nothing}
        ${isNamed ? html`<div class="message-author" dir="auto">${getMemberName(profiles, senderDid, "Unknown member")}</div>` : nothing}
        ${messageTemplate({ ...surroundings, message, isCurrentUser, showAvatar: isFirst, author, isPaletteOpen })}
        ${isLast ? html`<time class="message-time" datetime=${message.sentAt}>${formatTime(message.sentAt)}</time>` : nothing}
      </div>`;
    };
    const inputs = [message, isFirst, isLast, isActive, isPaletteOpen, profiles, canReactNow, isGroup];
    return { key: message.id, inputs, draw };
  };
  return messages.map(createRow);
}

function dayRows({ date, messageGroups }: MessageDay, surroundings: Surroundings): Row[] {
  const [{ lastSentAt: startTime }] = messageGroups;
  const rows = messageGroups.flatMap((entry) => {
    if ("messages" in entry) return messageGroupTemplate({ group: entry, ...surroundings });
    const { systemMessage: message } = entry;
    const { profiles } = surroundings;
    const draw = () => systemMessageTemplate({ message, profiles });
    return [{ key: message.id, inputs: [message, profiles], draw }];
  });
  const day = getDayName(date);
  const title = {
    key: `day of ${rows[0]?.key}`,
    inputs: [day, startTime],
    draw: () => messageDayTitleTemplate({ day, startTime }),
  };
  return [title, ...rows];
}

const isShown = (message: ChatMessage): message is MessageView | SystemMessageView =>
  message.$type !== "chat.bsky.convo.defs#deletedMessageView";

function chunkTemplate(rows: readonly Row[]): TemplateResult {
  const drawn = drawEach(rows, ({ key, draw }) => ({ key, content: draw() }));
  return html`<div class="message-chunk">${repeat(drawn, getKey, ({ content }) => content)}</div>`;
}

/** The conversation, oldest message first. */
export function messagesTemplate({
  messages,
  loadingEnabled,
  hasMore,
  onLoadMore,
  chunks,
  ...surroundings
}: MessagesOptions): TemplateResult {
  const shown = unique(messages.filter(isShown), { by: "id" });
  if (shown.length === 0 && !hasMore) return chatEmptyTemplate(surroundings);
  const groups = groupMessages(shown.reverse(), surroundings.currentUserDid);
  const rows = groupMessageGroupsByDay(groups).flatMap((day) => dayRows(day, surroundings));
  return html`<infinite-scroll-container
    class="message-scroller"
    inverted
    lookahead="0px"
    tabindex="0"
    role="region"
    aria-label="Messages"
    ?disabled=${!loadingEnabled || !hasMore}
    @load-more=${onLoadMore}
  >
    ${
      hasMore
        ? html`<div class="message-list-start">
            ${loadingEnabled ? html`<div class="spinner" role="status" aria-label="Loading"></div>` : nothing}
          </div>`
        : chatInfoPanelTemplate(surroundings)
    }
    ${repeat(chunks.divide(rows), getKey, ({ rows: own }) => guard(own, () => chunkTemplate(own)))}
  </infinite-scroll-container>`;
}
