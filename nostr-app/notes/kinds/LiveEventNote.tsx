import type { NostrEvent } from "nostr-tools/core";
import { parseLiveEvent } from "../../services/events/metadataReaders.ts";
import { Badge } from "../../ui/Badge.tsx";
import { ClientSelect } from "../inline/ClientSelect.tsx";
import { KindCard, KindCardSummary } from "./KindCard.tsx";
import "./LiveEventNote.css";

function StatusBadge({ status }: { status: string }) {
  if (status === "live") return <Badge className="live-badge">{status}</Badge>;
  return <Badge variant={status === "ended" ? "destructive" : "secondary"}>{status}</Badge>;
}

/** Something that takes place at this time, elsewhere. */
export function LiveEventNote({ event, className }: { event: NostrEvent; className?: string }) {
  const { title, summary, image, tags, status } = parseLiveEvent(event);
  return (
    <div className={className}>
      <KindCard
        title={title}
        image={image ? { url: image, pubkey: event.pubkey } : undefined}
        className="live-event"
      >
        {status && (
          <div className="live-status">
            <StatusBadge status={status} />
          </div>
        )}
        <KindCardSummary text={summary} />
        {tags.length > 0 && (
          <div className="live-topics">
            {tags.map((tag) => (
              <Badge key={tag} variant="secondary">
                {tag}
              </Badge>
            ))}
          </div>
        )}
      </KindCard>
      <ClientSelect event={event} className="kind-action" />
    </div>
  );
}
