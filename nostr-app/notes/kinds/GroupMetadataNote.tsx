import type { NostrEvent } from "nostr-tools/core";
import { parseGroupMetadata } from "../../services/events/metadataReaders.ts";
import { ClientSelect } from "../inline/ClientSelect.tsx";
import { KindCard, KindCardSummary } from "./KindCard.tsx";

interface GroupMetadataNoteProps {
  event: NostrEvent;
  className?: string;
  /** The code under which the group was opened: it names the relay where the group lives. */
  originalNoteId?: string | undefined;
}

/** A group that meets on a relay. */
export function GroupMetadataNote({ event, className, originalNoteId }: GroupMetadataNoteProps) {
  const { name, about, picture } = parseGroupMetadata(event);
  return (
    <div className={className}>
      <KindCard
        title={name}
        image={picture ? { url: picture, pubkey: event.pubkey } : undefined}
        imageShape="square"
      >
        <KindCardSummary text={about} lines={2} />
      </KindCard>
      <ClientSelect event={event} {...(originalNoteId && { originalNoteId })} className="kind-action" />
    </div>
  );
}
