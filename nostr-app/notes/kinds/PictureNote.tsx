import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { getImetaInfosFromEvent } from "../../services/events/imeta.ts";
import { Content } from "../content/Content.tsx";
import { ExternalLink } from "../inline/ExternalLink.tsx";

/** A note that is pictures above all. */
export function PictureNote({ event, className }: { event: NostrEvent; className?: string }) {
  const images = useMemo(() => getImetaInfosFromEvent(event), [event]);
  return (
    <div className={className}>
      <Content event={event} />
      {images.map(({ url }) => (
        <ExternalLink key={url} url={url} />
      ))}
    </div>
  );
}
