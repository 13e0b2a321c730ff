import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { SUPPORTED_KINDS } from "../../services/constants/kinds.ts";
import { NsfwDisplayPolicy } from "../../services/constants/policies.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { isNsfwEvent } from "../../services/events/tags.ts";
import { Content } from "../content/Content.tsx";
import { ContentPreview } from "../contentPreview/ContentPreview.tsx";
import { HiddenNote } from "./HiddenNote.tsx";

/** What is read as a text of its own: notes, comments and articles. Of other kinds one line tells what they are. */
const TEXT_KINDS = new Set([1, 17, 1111, 30023]);

interface NoteProps {
  event: NostrEvent;
  className?: string;
}

/** The body of a note. Of somebody muted, or not safe for work, it shows after a press only. */
export function Note({ event, className = "" }: NoteProps) {
  const t = useMessages();
  const { mutePubkeySet } = useMuteList();
  const { nsfwDisplayPolicy } = useContentPolicy();
  const [showsMuted, setShowsMuted] = useState(false);
  const [showsNsfw, setShowsNsfw] = useState(false);
  const showText = t("Temporarily display this note");

  if (SUPPORTED_KINDS.includes(event.kind)) {
    if (mutePubkeySet.has(getEventAuthor(event)) && !showsMuted) {
      const reason = t("This user has been muted");
      return <HiddenNote reason={reason} showText={showText} onShow={() => setShowsMuted(true)} />;
    }
    if (nsfwDisplayPolicy !== NsfwDisplayPolicy.SHOW && isNsfwEvent(event) && !showsNsfw) {
      return <HiddenNote reason="🔞 NSFW 🔞" showText={showText} onShow={() => setShowsNsfw(true)} />;
    }
  }
  if (TEXT_KINDS.has(event.kind)) return <Content event={event} className={className} enableHighlight />;
  return <ContentPreview event={event} className={className} />;
}
