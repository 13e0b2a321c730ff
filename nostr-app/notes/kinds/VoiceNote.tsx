import type { NostrEvent } from "nostr-tools/core";
import { ExternalLink } from "../inline/ExternalLink.tsx";

/** A spoken note: its content is the address of the sound. */
export function VoiceNote({ event, className }: { event: NostrEvent; className?: string }) {
  return (
    <div className={className}>
      <ExternalLink url={event.content.trim()} />
    </div>
  );
}
