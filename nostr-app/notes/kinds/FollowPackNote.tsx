import type { NostrEvent } from "nostr-tools/core";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { parseFollowPack } from "../../services/events/metadataReaders.ts";
import { toFollowPack } from "../../services/links.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { KindCard, KindCardSummary } from "./KindCard.tsx";
import "./FollowPackNote.css";

/** People whom somebody recommends together. */
export function FollowPackNote({ event, className }: { event: NostrEvent; className?: string }) {
  const t = useMessages();
  const { title, description, image, pubkeys } = parseFollowPack(event);
  return (
    <div className={className}>
      <KindCard
        title={title}
        image={image ? { url: image, pubkey: event.pubkey } : undefined}
        imageShape="square"
        mustLoad
        className="follow-pack"
      >
        <span className="follow-pack-count">{t("n users", { count: pubkeys.length })}</span>
        <KindCardSummary text={description} lines={2} />
      </KindCard>
      <Button asChild variant="outline" className="kind-action">
        <SecondaryPageLink to={toFollowPack(event)}>{t("View Details")}</SecondaryPageLink>
      </Button>
    </div>
  );
}
