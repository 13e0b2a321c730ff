import type { NostrEvent } from "nostr-tools/core";
import { parseCommunityDefinition } from "../../services/events/metadataReaders.ts";
import { ClientSelect } from "../inline/ClientSelect.tsx";
import { KindCard, KindCardSummary } from "./KindCard.tsx";

/** A community with moderators. */
export function CommunityDefinitionNote({ event, className }: { event: NostrEvent; className?: string }) {
  const { name, description, image } = parseCommunityDefinition(event);
  return (
    <div className={className}>
      <KindCard
        title={name}
        image={image ? { url: image, pubkey: event.pubkey } : undefined}
        imageShape="square"
      >
        <KindCardSummary text={description} lines={2} />
      </KindCard>
      <ClientSelect event={event} className="kind-action" />
    </div>
  );
}
