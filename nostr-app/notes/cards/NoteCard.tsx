import { Repeat2 } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useRepostTarget } from "../../providers/hooks/useRepostTarget.ts";
import { useZapReceiptValidity } from "../../providers/hooks/useZapReceiptValidity.ts";
import { NsfwDisplayPolicy } from "../../services/constants/policies.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { isMentioningMutedUsers, isNsfwEvent } from "../../services/events/tags.ts";
import { toNote } from "../../services/links.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { ClickableCard } from "../inline/ClickableCard.tsx";
import { Collapsible } from "../inline/Collapsible.tsx";
import { NoteView } from "../note/NoteView.tsx";
import { NoteStats } from "../statsBar/NoteStats.tsx";
import "./NoteCard.css";

interface NoteCardProps {
  event: NostrEvent;
  /** Who has passed it on, the most interesting first. */
  reposters?: readonly string[];
}

const NOBODY: readonly string[] = [];
/** Names that are told; of the others only how many they are. */
const MAX_NAMES = 2;

function Reposters({ reposters }: { reposters: readonly string[] }) {
  const t = useMessages();
  const others = reposters.length - MAX_NAMES;
  return (
    <p className="note-reposter">
      <Repeat2 aria-hidden />
      {reposters.slice(0, MAX_NAMES).map((pubkey) => (
        <SimpleUsername key={pubkey} userId={pubkey} />
      ))}
      {others > 0 && <span>+{others}</span>} {t("reposted")}
    </p>
  );
}

/** One note of a list. A press on it opens its page. */
export function NoteCard({ event, reposters = NOBODY }: NoteCardProps) {
  const { push } = useSecondaryPage();
  return (
    <ClickableCard className="note-card" onClick={() => push(toNote(event))}>
      <Collapsible>
        {reposters.length > 0 && <Reposters reposters={reposters} />}
        <NoteView event={event} />
      </Collapsible>
      <NoteStats stuff={event} fetchIfNotExisting />
    </ClickableCard>
  );
}

function RepostNoteCard({ event, reposters = NOBODY }: NoteCardProps) {
  const { targetEvent: target } = useRepostTarget(event);
  const isWanted = useIsWanted();
  const all = reposters.includes(event.pubkey) ? reposters : [event.pubkey, ...reposters];
  return target && isWanted(target) ? <NoteCard event={target} reposters={all} /> : null;
}

/** Tells what the user's mutes and policies leave of a list. */
function useIsWanted() {
  const { mutePubkeySet } = useMuteList();
  const { hideContentMentioningMutedUsers, nsfwDisplayPolicy } = useContentPolicy();
  return (event: NostrEvent) =>
    !mutePubkeySet.has(getEventAuthor(event)) &&
    !(hideContentMentioningMutedUsers && isMentioningMutedUsers(event, mutePubkeySet)) &&
    !(nsfwDisplayPolicy === NsfwDisplayPolicy.HIDE && isNsfwEvent(event));
}

/** A note for a list: nothing for what the reader doesn't want to see, and a repost as the note itself. */
export function FilteredNoteCard({ event, ...props }: NoteCardProps) {
  const isWanted = useIsWanted();
  const isValid = useZapReceiptValidity(event);
  if (!isWanted(event) || !isValid) return null;
  const Card = isRepostEvent(event) ? RepostNoteCard : NoteCard;
  return <Card event={event} {...props} />;
}
