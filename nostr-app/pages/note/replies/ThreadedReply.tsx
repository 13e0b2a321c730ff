/*
 * Draws one answer in a thread: author, text, a pointer to what it answers where needed, and the
 * stats bar. An error boundary encloses the whole, then the mute rules decide between the card and
 * a button that reveals it. The card opens the reply's own page, while the pointer inside it
 * leaves the press to the caller. Both ReplyList and SubReplies use it, and only the latter passes
 * a parent, a highlight and the guide setting.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { UserAvatar } from "../../../accounts/people/UserAvatar.tsx";
import { Username } from "../../../accounts/people/Username.tsx";
import { EventErrorBoundary } from "../../../notes/contentPreview/EventErrorBoundary.tsx";
import { NoteReferencePill } from "../../../notes/contentPreview/NoteReferencePill.tsx";
import { ClickableCard } from "../../../notes/inline/ClickableCard.tsx";
import { ClientTag } from "../../../notes/inline/ClientTag.tsx";
import { Collapsible } from "../../../notes/inline/Collapsible.tsx";
import { Timestamp } from "../../../notes/inline/Timestamp.tsx";
import { createEnclosingNotes, EnclosingNotesContext } from "../../../notes/note/EnclosingNotesContext.ts";
import { Note } from "../../../notes/note/Note.tsx";
import { OriginalPosterBadge, ProofOfWorkBadge } from "../../../notes/note/NoteBadges.tsx";
import { NoteOptions } from "../../../notes/options/NoteOptions.tsx";
import { Nip05 } from "../../../notes/people/Nip05.tsx";
import { TrustScoreBadge } from "../../../notes/people/TrustScoreBadge.tsx";
import { NoteStats } from "../../../notes/statsBar/NoteStats.tsx";
import { TranslateButton } from "../../../notes/translation/TranslateButton.tsx";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../../providers/contexts/MuteListContext.ts";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useFilteredReplies } from "../../../providers/hooks/useFilteredReplies.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { getEventKey } from "../../../services/events/coordinates.ts";
import { isMentioningMutedUsers } from "../../../services/events/tags.ts";
import { toNote } from "../../../services/links.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { useEntryState } from "../../../ui/lists/useEntryState.ts";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import "./replies.css";

interface ThreadedReplyProps {
  event: NostrEvent;
  opPubkey: string | undefined;
  /** What it answers, where that doesn't show from its place. */
  parentCode?: string | undefined;
  /**
   * SubReplies scrolls to the parent's row if it is drawn, and otherwise opens the parent's page.
   */
  onParentClick?: () => void;
  isHighlighted?: boolean;
  /**
   * Even without this the guide shows only when the reply has visible answers.
   */
  hideThreadGuide?: boolean;
}

/** An answer within a thread. */
export const ThreadedReply = (props: ThreadedReplyProps) => (
  <EventErrorBoundary event={props.event}>
    <Reply {...props} />
  </EventErrorBoundary>
);

/**
 * Kept apart from ThreadedReply because a boundary catches only what is thrown below it: errors
 * from these hooks would otherwise get past it.
 */
function Reply({ event, isHighlighted = false, hideThreadGuide = false, ...props }: ThreadedReplyProps) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { mutePubkeySet, listPubkey } = useMuteList();
  const { hideContentMentioningMutedUsers } = useContentPolicy();
  // Needed only for the guide line, yet it must stand above the early return, since hooks have to
  // run in the same order at each render.
  const { replies } = useFilteredReplies(getEventKey(event));
  // The body of a note asks the same under this name: one press is enough.
  const [isShownAnyway, showAnyway] = useEntryState(`muted ${event.id}`, false);

  // Frees the reader's own replies from the rule on mentions, but not from the first test, which
  // looks at the author alone.
  const isOwn = event.pubkey === listPubkey;
  // Say B is muted. A reply by B is hidden in any case; one by A that mentions B is hidden only if
  // the setting is on and A isn't the reader.
  const isHidden =
    mutePubkeySet.has(event.pubkey) ||
    (hideContentMentioningMutedUsers && !isOwn && isMentioningMutedUsers(event, mutePubkeySet));
  if (isHidden && !isShownAnyway) {
    return (
      <div className="reply-hidden">
        <Button variant="outline" onClick={() => showAnyway(true)}>
          {t("Temporarily display this reply")}
        </Button>
      </div>
    );
  }
  // `|| undefined` removes the data attributes when they don't apply. React would write `false` as
  // the text "false", and a selector that asks only for the attribute would still match.
  return (
    <ClickableCard
      className="reply"
      data-guide={(!hideThreadGuide && replies.length > 0) || undefined}
      data-highlighted={isHighlighted || undefined}
      onClick={() => push(toNote(event))}
      getAddress={() => toNote(event)}
    >
      <UserAvatar userId={event.pubkey} size="medium" />
      <div className="reply-column">
        <Collapsible stateName={`expanded ${event.id}`}>
          <ReplyText event={event} {...props} />
        </Collapsible>
        <NoteStats stuff={event} displayTopZapsAndLikes />
      </div>
    </ClickableCard>
  );
}

type ReplyTextProps = Pick<ThreadedReplyProps, "event" | "opPubkey" | "parentCode" | "onParentClick">;

/**
 * `opPubkey` may be undefined where nobody is known to have begun the thread. It then equals no
 * author, and no badge appears.
 */
function ReplyText({ event, opPubkey, parentCode, onParentClick }: ReplyTextProps) {
  const { isSmallScreen } = useScreenSize();
  // Kept while the event is the same, because a new context value would draw each consumer inside
  // the note again.
  const enclosing = useMemo(() => createEnclosingNotes([getEventKey(event)]), [event]);
  const { pubkey } = event;
  return (
    <div className="reply-text">
      <header className="note-head">
        <div className="note-author">
          <div className="note-author-line">
            <Username userId={pubkey} className="note-author-name" />
            {pubkey === opPubkey && <OriginalPosterBadge />}
            <TrustScoreBadge pubkey={pubkey} />
            <ClientTag event={event} />
          </div>
          <div className="note-meta">
            <Nip05 pubkey={pubkey} append="·" />
            <Timestamp timestamp={event.created_at} short={isSmallScreen} />
            <ProofOfWorkBadge event={event} />
          </div>
        </div>
        <TranslateButton event={event} />
        <NoteOptions event={event} />
      </header>
      {parentCode && (
        <NoteReferencePill
          eventId={parentCode}
          onClick={(press) => {
            // The pill lies within the card. Without this the press would also reach the card and
            // open this reply on top of what the caller does.
            press.stopPropagation();
            onParentClick?.();
          }}
        />
      )}
      <EnclosingNotesContext value={enclosing}>
        <Note event={event} size="small" />
      </EnclosingNotesContext>
    </div>
  );
}
