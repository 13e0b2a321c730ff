import type { NostrEvent } from "nostr-tools/core";
import { toHttpUrl } from "../../services/util/urlTests.ts";
import { MediaPlayer } from "../media/MediaPlayer.tsx";

/** A spoken note: its content is the address of the sound. */
export function VoiceNote({ event, className }: { event: NostrEvent; className?: string }) {
  const url = event.content.trim();
  return (
    <div className={className} dir="auto">
      {toHttpUrl(url) ? <MediaPlayer src={url} pubkey={event.pubkey} kind="audio" /> : url}
    </div>
  );
}
