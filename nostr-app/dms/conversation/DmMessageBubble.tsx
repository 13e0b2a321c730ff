/*
 * Renders a message of a conversation and carries out what the user does with it: reply, copy,
 * react, reveal media, send again. The content is drawn by one function, used for the row itself
 * and for the copy inside the action overlay, and both share the state of revealed media. At most
 * one menu is open at a time, chosen by its name, and the menus receive the same set of actions.
 * The sending status is read from the message service, while reactions and the jump mark come from
 * the list.
 */
import { memo, useMemo, useRef, useSyncExternalStore } from "react";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { LazyExpressionPicker } from "../../compose/emoji/LazyExpressionPicker.tsx";
import { ContentPreviewText } from "../../notes/contentPreview/ContentPreviewText.tsx";
import { copyText } from "../../providers/copyText.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmMessage } from "../../services/database/records.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { useEntryState } from "../../ui/lists/useEntryState.ts";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";
import { DmTextContent } from "../content/DmTextContent.tsx";
import { EncryptedFileMessage } from "../content/EncryptedFileMessage.tsx";
import { MessageActionOverlay } from "../menus/MessageActionOverlay.tsx";
import { MessageContextMenu } from "../menus/MessageContextMenu.tsx";
import { useMessageMenus } from "../menus/useMessageMenus.ts";
import { dmService } from "../services.ts";
import { isWideMessage } from "./isWideMessage.ts";
import { summarizeReactions } from "./messageGroups.ts";
import { ReactionChip } from "./ReactionChip.tsx";
import { SendStatusIndicator } from "./SendStatusIndicator.tsx";
import { UnverifiedSenderBadge } from "./UnverifiedSenderBadge.tsx";
import "./DmMessageBubble.css";

/**
 * One shared array rather than a default of [], which would be new on each render and make the
 * memoized chips below be computed again.
 */
const NO_REACTIONS: DmMessage[] = [];

interface DmMessageBubbleProps {
  message: DmMessage;
  isOwn: boolean;
  isLastInGroup: boolean;
  reactions?: DmMessage[] | undefined;
  currentUserPubkey: string;
  /** Marks the message that the user has jumped to. */
  mark: "highlighted" | "raised" | undefined;
  /**
   * These handlers receive the message or its id as an argument instead of being bound to one
   * bubble. The list can thus hand the same functions to all bubbles, and memo can skip those
   * whose props haven't changed.
   */
  onReply: (message: DmMessage) => void;
  onReact: (messageId: string, emoji: string | EmojiInfo) => void;
  onScrollToMessage: (id: string) => void;
}

/** One message, with what it answers, how it was answered, and whether it has arrived. */
export const DmMessageBubble = memo(function DmMessageBubble(props: DmMessageBubbleProps) {
  const { message, isOwn, isLastInGroup, reactions = NO_REACTIONS, currentUserPubkey, mark } = props;
  const { onReply, onReact, onScrollToMessage } = props;
  const t = useMessages();
  // Points at the content in the row, never at the overlay's copy, so that the menus go by the
  // element in the conversation.
  const content = useRef<HTMLDivElement>(null);
  const { menu, handlers, close, openEmoji } = useMessageMenus(content);
  // Kept under the message's id, so each message has its own entry. Row and overlay copy read the
  // same value: media revealed in one is revealed in the other.
  const [mediaRevealed, setMediaRevealed] = useEntryState(`revealed ${message.id}`, false);
  // React calls the second function after each status change and renders again only if its result
  // differs. For messages of others it is always undefined, so their bubbles stay still while
  // something is being sent.
  const status = useSyncExternalStore(dmService.onSendingStatusChanged, () =>
    isOwn ? dmService.getSendingStatus(message.id) : undefined,
  );
  const chips = useMemo(
    () => summarizeReactions(reactions, currentUserPubkey),
    [reactions, currentUserPubkey],
  );

  // A failure is reported through the callback, which shows it to the user; nothing waits for the
  // result here.
  const resend = () =>
    void dmService.resendMessage(message.id, (error) => showFailure(t("Failed to send message"), error));
  const react = (emoji: string | EmojiInfo) => onReact(message.id, emoji);
  const actions = {
    onReply: () => onReply(message),
    onCopy: () => fireAndForget(() => copyText(message.content)),
    onReact: react,
    onClose: close,
  };
  // With isCopy the content is drawn a second time for the overlay. The copy gets neither the ref
  // nor the highlight: with the ref it would take the place of the row's element.
  function renderContent(isCopy = false) {
    const reveal = { mediaRevealed, onRevealMedia: () => setMediaRevealed(true) };
    const place = isCopy ? {} : { containerRef: content, isHighlighted: mark === "highlighted" };
    // The kind of the decrypted rumor decides: files have a component of their own, and any other
    // kind is shown as text.
    if (message.decryptedRumor.kind === AdditionalKind.RUMOR_FILE) {
      return <EncryptedFileMessage message={message} isOwn={isOwn} {...reveal} {...place} />;
    }
    // Only an explicit false marks the sender as unproven. A message whose verified field is
    // undefined is shown without a warning, as is the case with the badge beside the bubble.
    return (
      <DmTextContent
        messageId={message.id}
        content={message.content}
        tags={message.decryptedRumor.tags}
        isOwn={isOwn}
        isSenderUnproven={message.verified === false}
        bubbleClass={isOwn ? "dm-bubble dm-bubble-own" : "dm-bubble"}
        {...reveal}
        {...place}
      />
    );
  }
  // Flags are written as "|| undefined" because React leaves out an attribute that is undefined,
  // whereas data-own={false} would appear as "false" and match a [data-own] selector. The
  // data-message id is what the list searches for when it jumps or moves the focus.
  return (
    <article
      // The arrow keys lead to it.
      tabIndex={-1}
      className="dm-message"
      data-message={message.id}
      data-own={isOwn || undefined}
      data-last={isLastInGroup || undefined}
      data-raised={mark !== undefined || undefined}
      data-chips={chips.length > 0 || undefined}
      {...handlers}
    >
      {/* The side says it to those who see it. */}
      <span className="only-spoken">
        <SimpleUsername userId={message.senderPubkey} withoutSkeleton />:{" "}
      </span>
      {message.replyTo && <ReplyQuote replyTo={message.replyTo} onClick={onScrollToMessage} />}
      <div className="dm-message-row" data-wide={isWideMessage(message) || undefined}>
        {renderContent()}
        {message.verified === false && <UnverifiedSenderBadge />}
        {isOwn && <SendStatusIndicator status={status} onRetry={resend} />}
      </div>
      {chips.length > 0 && (
        <div className="dm-message-chips">
          {chips.map((summary) => (
            <ReactionChip key={summary.emoji} summary={summary} onReact={react} />
          ))}
        </div>
      )}
      {menu?.name === "overlay" && (
        <MessageActionOverlay {...actions} originRect={menu.originRect} onMore={openEmoji}>
          {renderContent(true)}
        </MessageActionOverlay>
      )}
      {menu?.name === "context" && (
        <MessageContextMenu {...actions} originRect={menu.originRect} anchorPoint={menu.anchorPoint} />
      )}
      {menu?.name === "emoji" && (
        <Drawer open onOpenChange={(isOpen) => !isOpen && close()}>
          <DrawerContent title={t("Select emoji")}>
            <LazyExpressionPicker
              onEmojiClick={(emoji) => {
                // The picker may report no emoji. Then nothing is sent, but the drawer closes all
                // the same.
                if (emoji) react(emoji);
                close();
              }}
            />
          </DrawerContent>
        </Drawer>
      )}
    </article>
  );
});

interface ReplyQuoteProps {
  replyTo: NonNullable<DmMessage["replyTo"]>;
  onClick: (id: string) => void;
}

/**
 * The quote is drawn from what the message itself carries, so it appears even if the quoted
 * message isn't loaded. A missing sender leaves out the name, and empty content becomes an
 * ellipsis so that there is still something to click.
 */
function ReplyQuote({ replyTo: { id, content, senderPubkey, tags }, onClick }: ReplyQuoteProps) {
  return (
    <button type="button" className="dm-quote" onClick={() => onClick(id)}>
      <span>
        {senderPubkey && (
          <b>
            <SimpleUsername userId={senderPubkey} withoutSkeleton />:{" "}
          </b>
        )}
        <ContentPreviewText content={content || "…"} emojiInfos={getEmojiInfosFromEmojiTags(tags)} />
      </span>
    </button>
  );
}
