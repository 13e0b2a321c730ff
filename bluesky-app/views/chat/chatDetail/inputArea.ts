import { html, nothing, type TemplateResult } from "lit-html";
import { cache } from "lit-html/directives/cache.js";
import "../../../dialogs/chat/chat-input.ts";
import "../../../dialogs/text-input/emoji-picker-dialog.ts";
import { getGroupConvoDetails } from "../../../core/dataHelpers.ts";
import type {
  ChatInput,
  ChatInputChangeDetail,
  ChatInputSendDetail,
} from "../../../dialogs/chat/chat-input.ts";
import type { PostPlugins } from "../../../ui/drawing/collaborators.ts";
import { getMemberProfile } from "../../../ui/messages/messages.ts";
import { messageReplyPreviewTemplate, stagedEmbedPreviewTemplate } from "./composerTemplates.ts";
import type { Conversation } from "./conversation.ts";
import type { MessageComposer } from "./messageComposer.ts";
import type { ChatDetailState } from "./state.ts";

interface InputAreaOptions {
  conversation: Conversation;
  state: ChatDetailState;
  composer: MessageComposer;
  pluginService: PostPlugins;
  ownServer: ChatInput["ownServer"];
}

/** Where the next message is written. Cached: what was typed comes back with the field when a group is unlocked again. */
export function inputAreaTemplate(options: InputAreaOptions): unknown {
  const notice = explainMissingField(options.conversation);
  return cache(notice ? html`<p class="chat-notice">${notice}</p>` : composerTemplate(options));
}

function explainMissingField({ convo, isLocked, isDeserted }: Conversation): string | null {
  if (isDeserted) return "This account was deleted. New messages can't be sent.";
  if (!isLocked) return null;
  const hasEnded = convo && getGroupConvoDetails(convo)?.lockStatus === "locked-permanently";
  return hasEnded ? "This chat has ended." : "This chat is locked. New messages can't be sent.";
}

function composerTemplate({
  conversation,
  state,
  composer,
  pluginService,
  ownServer,
}: InputAreaOptions): TemplateResult {
  const stagedReply = state.$stagedReply.get();
  const stagedEmbed = state.$stagedRecordEmbed.get();
  const isSending = state.$isSendingMessage.get();
  return html`${
    stagedReply
      ? messageReplyPreviewTemplate({
          staged: stagedReply,
          senderProfile: getMemberProfile(conversation.$profiles.get(), stagedReply.sender.did),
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
    .ownServer=${ownServer}
    ?has-embed=${stagedEmbed !== null}
    ?disabled=${!conversation.messagePage}
    ?loading=${isSending}
    @send=${(event: CustomEvent<ChatInputSendDetail>) => composer.handleSendMessage(event.detail)}
    @input-change=${(event: CustomEvent<ChatInputChangeDetail>) => composer.handleComposerInput(event.detail)}
  ></chat-input>`;
}
