/*
 * Tells audio addresses by their extension, and finds the kind of a medium by probing its address
 * and then, when a pubkey is given, the further ones that imageUrlResolver offers.
 */
import { resolveImageUrl } from "../../services/resolveImageUrl.ts";
import { imageUrlResolver } from "../../services/singletons.ts";
import { type MediaKind, probeMediaKind } from "./probeMediaKind.ts";

const AUDIO_EXTENSIONS = ["mp3", "wav", "flac", "aac", "m4a", "opus", "wma"];

export function hasAudioExtension(url: string): boolean {
  // The query doesn't count: "/song.MP3?x=1.png" leaves "/song.MP3" and so "mp3". Text that is no
  // full address is split as it stands.
  const path = URL.canParse(url) ? new URL(url).pathname : url;
  return AUDIO_EXTENSIONS.includes(path.split(".").at(-1)?.toLowerCase() ?? "");
}

interface MediaSource {
  src: string;
  pubkey: string | undefined;
  isInsecureAllowed: boolean;
}

/** Looks for a medium at its address and then at its author's servers; none when nobody has it. */
export async function findMediaKind(
  { src, pubkey, isInsecureAllowed }: MediaSource,
  signal: AbortSignal,
): Promise<MediaKind | undefined> {
  if (resolveImageUrl(src, pubkey, isInsecureAllowed).error) return undefined;
  let url: string | undefined = pubkey ? imageUrlResolver.getValidUrl(src, pubkey) : src;
  while (url && !signal.aborted) {
    const kind = await probeMediaKind(url, signal);
    if (kind) {
      imageUrlResolver.markAsSuccess(src, url);
      return kind;
    }
    // Without a pubkey the first failed probe ends the search.
    url = pubkey && !signal.aborted ? await imageUrlResolver.tryNextUrl(src, url) : undefined;
  }
  return undefined;
}
