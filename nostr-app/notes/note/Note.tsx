/*
 * Draws the body of a nostr event in stages. An error boundary comes first, then kinds outside
 * SUPPORTED_KINDS go to UnknownNote, and the rest reach a guard that may put HiddenNote in front
 * of them. Past the guard, a table picks a component by kind, with a text renderer for kinds that
 * the table doesn't list. The table's components take one common set of props, so small adapters
 * here translate these where a component wants something else.
 */
import type { NostrEvent } from "nostr-tools/core";
import {
  CommunityDefinition,
  Emojisets,
  Highlights,
  LiveEvent,
  LongFormArticle as LongFormArticleKind,
  Reaction,
  Zap,
} from "nostr-tools/kinds";
import { type ComponentType, Suspense } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { AdditionalKind, SUPPORTED_KINDS } from "../../services/constants/kinds.ts";
import { NsfwDisplayPolicy } from "../../services/constants/policies.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { isNsfwEvent } from "../../services/events/tags.ts";
import { useEntryState } from "../../ui/lists/useEntryState.ts";
import { preparablePage } from "../../ui/navigation/lazyPage.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { Content } from "../content/Content.tsx";
import { EventErrorBoundary } from "../contentPreview/EventErrorBoundary.tsx";
import { CommunityDefinitionNote } from "../kinds/CommunityDefinitionNote.tsx";
import { EmojiPackNote } from "../kinds/EmojiPackNote.tsx";
import { FavoriteRelaysNote } from "../kinds/FavoriteRelaysNote.tsx";
import { FollowPackNote } from "../kinds/FollowPackNote.tsx";
import { GroupMetadataNote } from "../kinds/GroupMetadataNote.tsx";
import { HighlightNote } from "../kinds/HighlightNote.tsx";
import { LiveEventNote } from "../kinds/LiveEventNote.tsx";
import { LongFormArticlePreview } from "../kinds/LongFormArticlePreview.tsx";
import { PictureNote } from "../kinds/PictureNote.tsx";
import { ReactionNote } from "../kinds/ReactionNote.tsx";
import { RelayReviewNote } from "../kinds/RelayReviewNote.tsx";
import { UnknownNote } from "../kinds/UnknownNote.tsx";
import { VideoNote } from "../kinds/VideoNote.tsx";
import { VoiceNote } from "../kinds/VoiceNote.tsx";
import { ZapReceiptNote } from "../kinds/ZapReceiptNote.tsx";
import { PollNote } from "../polls/PollNote.tsx";
import { HiddenNote } from "./HiddenNote.tsx";

/**
 * The dynamic import keeps the full article out of what this module loads at the start; the
 * preview, which lists need more often, is imported statically above.
 */
const { Page: LongFormArticle, prepare: prepareArticle } = preparablePage(
  async () => (await import("../kinds/LongFormArticle.tsx")).LongFormArticle,
);

/** Call when an article is about to be drawn in full. */
export { prepareArticle };

interface NoteProps {
  event: NostrEvent;
  className?: string;
  /** The code under which the note was opened. */
  originalNoteId?: string | undefined;
  /** An article in full. */
  showFull?: boolean;
  /**
   * Without a value it counts as not small, as only "small" is ever compared against here.
   */
  size?: "normal" | "small";
}

/**
 * Also the fallback for a supported kind without an entry in RENDERERS. Unlike the text of a
 * question below, its content has `enableHighlight` set.
 */
const TextNote = ({ event, className = "" }: NoteProps) => (
  <Content event={event} className={className} enableHighlight />
);

const QuestionNote = ({ event, className = "" }: NoteProps) => (
  <>
    <Content event={event} className={className} />
    <PollNote event={event} />
  </>
);

/**
 * `showFull` is taken out of the props, so neither article component receives it. The full one may
 * still be loading when it is first drawn. Without a Suspense here the nearest one further up
 * would show its fallback, in place of more than this note.
 */
const ArticleNote = ({ showFull = false, ...props }: NoteProps) =>
  showFull ? (
    <Suspense fallback={<Skeleton className="note-pending" />}>
      <LongFormArticle {...props} />
    </Suspense>
  ) : (
    <LongFormArticlePreview {...props} />
  );

/**
 * Turns `size` into the flag that FavoriteRelaysNote knows: "small" gives true, "normal" or no
 * size gives false.
 */
const RelaysNote = ({ size, ...props }: NoteProps) => (
  <FavoriteRelaysNote embedded={size === "small"} {...props} />
);

/** What draws the body of each kind; the others are texts. */
const RENDERERS: Record<number, ComponentType<NoteProps>> = {
  [Highlights]: HighlightNote,
  [LongFormArticleKind]: ArticleNote,
  [LiveEvent]: LiveEventNote,
  [AdditionalKind.GROUP_METADATA]: GroupMetadataNote,
  [CommunityDefinition]: CommunityDefinitionNote,
  [AdditionalKind.POLL]: QuestionNote,
  [AdditionalKind.VOICE]: VoiceNote,
  [AdditionalKind.VOICE_COMMENT]: VoiceNote,
  [AdditionalKind.PICTURE]: PictureNote,
  [AdditionalKind.VIDEO]: VideoNote,
  [AdditionalKind.SHORT_VIDEO]: VideoNote,
  [AdditionalKind.ADDRESSABLE_NORMAL_VIDEO]: VideoNote,
  [AdditionalKind.ADDRESSABLE_SHORT_VIDEO]: VideoNote,
  [AdditionalKind.RELAY_REVIEW]: RelayReviewNote,
  [Emojisets]: EmojiPackNote,
  [AdditionalKind.FOLLOW_PACK]: FollowPackNote,
  [AdditionalKind.FAVORITE_RELAYS]: RelaysNote,
  [Reaction]: ReactionNote,
  [Zap]: ZapReceiptNote,
};

/** The body of a note, drawn as its kind asks. Of somebody muted, or not safe for work, it shows after a press only. */
export function Note(props: NoteProps) {
  // A boundary catches what its children throw, not what the component around it throws. So the
  // hooks and the choice of a renderer are in GuardedNote, below the boundary, and not here.
  return (
    <EventErrorBoundary event={props.event}>
      {SUPPORTED_KINDS.includes(props.event.kind) ? <GuardedNote {...props} /> : <UnknownNote {...props} />}
    </EventErrorBoundary>
  );
}

/**
 * The mute check comes before the one for NSFW. A note that meets both takes two presses: the
 * first sets `showsMuted`, the next drawing stops at the second check, and only `showsNsfw` lets
 * the body through.
 */
function GuardedNote(props: NoteProps) {
  const { event } = props;
  const t = useMessages();
  const { mutePubkeySet } = useMuteList();
  const { nsfwDisplayPolicy } = useContentPolicy();
  // The key holds the event's id and a prefix, so that a press on one note doesn't uncover
  // another, and agreeing to one warning doesn't agree to the other. Both hooks must stay above
  // the early returns, as React needs the same hooks in the same order at each drawing.
  const [showsMuted, setShowsMuted] = useEntryState(`muted ${event.id}`, false);
  const [showsNsfw, setShowsNsfw] = useEntryState(`nsfw ${event.id}`, false);

  if (mutePubkeySet.has(getEventAuthor(event)) && !showsMuted)
    return <HiddenNote reason={t("This user has been muted")} show={() => setShowsMuted(true)} />;
  // Each policy other than SHOW leads to the warning here.
  if (nsfwDisplayPolicy !== NsfwDisplayPolicy.SHOW && isNsfwEvent(event) && !showsNsfw)
    return <HiddenNote reason="🔞 NSFW 🔞" show={() => setShowsNsfw(true)} />;
  // A kind without an entry, such as 1 for short text notes, gives undefined and so falls to
  // TextNote. A newly supported kind is therefore drawn as text until it gets an entry.
  const Renderer = RENDERERS[event.kind] ?? TextNote;
  return <Renderer {...props} />;
}
