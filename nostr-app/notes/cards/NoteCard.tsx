import type { NostrEvent } from "nostr-tools/core";
import { Direction } from "radix-ui";
import type { ReactNode } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useRepostTarget } from "../../providers/hooks/useRepostTarget.ts";
import { useZapReceiptValidity } from "../../providers/hooks/useZapReceiptValidity.ts";
import { NsfwDisplayPolicy } from "../../services/constants/policies.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { holdsMutedWord } from "../../services/events/holdsMutedWord.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { isMentioningMutedUsers, isNsfwEvent } from "../../services/events/tags.ts";
import { toNote } from "../../services/links.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { EventErrorBoundary } from "../contentPreview/EventErrorBoundary.tsx";
import { ClickableCard } from "../inline/ClickableCard.tsx";
import { Collapsible } from "../inline/Collapsible.tsx";
import { EMBEDDED_TEXT_LIMIT, TextLimitContext } from "../inline/TextLimitContext.ts";
import { NoteView } from "../note/NoteView.tsx";
import { ListedStats } from "./ListedStats.tsx";
import { PinnedLabel } from "./PinnedLabel.tsx";
import { Reposters } from "./Reposters.tsx";
import "./EmbeddedNote.css";
import "./NoteCard.css";

const NOBODY: readonly string[] = [];

interface NoteCardProps {
  event: NostrEvent;
  className?: string | undefined;
  /** Who has passed it on, the most interesting first. */
  reposters?: readonly string[] | undefined;
  /** Within another note. */
  embedded?: boolean;
  /** The code by which the note was reached. */
  originalNoteId?: string | undefined;
  /** To its author's profile. */
  pinned?: boolean;
}

/** One note of a list, or within another one. A press on it opens its page. */
export function NoteCard({
  event,
  className,
  reposters = NOBODY,
  embedded = false,
  originalNoteId,
  pinned = false,
}: NoteCardProps) {
  const { push } = useSecondaryPage();
  const direction = Direction.useDirection();
  const Frame = embedded ? EmbeddedText : Collapsible;
  const getAddress = () => toNote(originalNoteId ?? event);
  return (
    <EventErrorBoundary event={event}>
      <ClickableCard
        className={joinClasses(embedded ? "embedded-note" : "note-card", className)}
        // It neither follows the direction of the text around it nor decides on it.
        dir={direction}
        data-note={event.id}
        onClick={() => push(getAddress())}
        getAddress={getAddress}
      >
        <Frame>
          {pinned && <PinnedLabel event={event} />}
          <Reposters reposters={reposters} />
          <NoteView event={event} originalNoteId={originalNoteId} size={embedded ? "small" : "normal"} />
        </Frame>
        {!embedded && <ListedStats event={event} />}
      </ClickableCard>
    </EventErrorBoundary>
  );
}

const EmbeddedText = ({ children }: { children: ReactNode }) => (
  <TextLimitContext value={EMBEDDED_TEXT_LIMIT}>{children}</TextLimitContext>
);

/** A note within another one. */
export const EmbeddedNoteCard = (props: Omit<NoteCardProps, "embedded" | "pinned">) => (
  <NoteCard {...props} embedded />
);

interface ListedNoteCardProps extends Omit<NoteCardProps, "embedded" | "originalNoteId"> {
  /** Leaves out what muted people have written or passed on. */
  filterMutedNotes?: boolean;
}

/** Tells what the user's mutes and policies leave of a list: they are about what others write. */
function useIsWanted(filterMutedNotes: boolean) {
  const { mutePubkeySet, listPubkey } = useMuteList();
  const { hideContentMentioningMutedUsers, mutedWords, nsfwDisplayPolicy } = useContentPolicy();
  const isOwn = ({ pubkey }: NostrEvent) => pubkey === listPubkey;
  const isHeard = (event: NostrEvent) =>
    !(filterMutedNotes && mutePubkeySet.has(getEventAuthor(event))) &&
    !(hideContentMentioningMutedUsers && isMentioningMutedUsers(event, mutePubkeySet));
  const isWanted = (event: NostrEvent) =>
    isOwn(event) || (isHeard(event) && !(nsfwDisplayPolicy === NsfwDisplayPolicy.HIDE && isNsfwEvent(event)));
  const isTargetWanted = (target: NostrEvent) =>
    isOwn(target) || (isHeard(target) && !holdsMutedWord(target, mutedWords));
  return { isWanted, isTargetWanted };
}

function RepostNoteCard({
  event,
  filterMutedNotes = true,
  reposters = NOBODY,
  ...props
}: ListedNoteCardProps) {
  const { targetEvent: target } = useRepostTarget(event);
  const { isTargetWanted } = useIsWanted(filterMutedNotes);
  if (!target || !isTargetWanted(target)) return null;
  const all = reposters.includes(event.pubkey) ? reposters : [event.pubkey, ...reposters];
  return <NoteCard {...props} event={target} reposters={all} />;
}

/** A note for a list: nothing for what the reader doesn't want to see, and a repost as the note itself. */
export function FilteredNoteCard(props: ListedNoteCardProps) {
  const { event, filterMutedNotes = true, ...cardProps } = props;
  const { isWanted } = useIsWanted(filterMutedNotes);
  const isValid = useZapReceiptValidity(event);
  if (!isWanted(event) || !isValid) return null;
  return isRepostEvent(event) ? <RepostNoteCard {...props} /> : <NoteCard event={event} {...cardProps} />;
}
