/*
 * Decides what stands in the place of a medium. Permission comes first: the search for an unknown
 * kind sits in a component that mounts only once loading is allowed. After that the kind, whether
 * given, read from the file ending or searched for, picks the audio player, the video player or a
 * plain link. A skeleton holds the place meanwhile.
 */
import { useEffect, useState } from "react";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { ImetaInfo } from "../../services/events/imeta.ts";
import { listenOnline } from "../../services/util/online.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { ExternalLink } from "../inline/ExternalLink.tsx";
import { AudioPlayer } from "./AudioPlayer.tsx";
import { ClickToLoad, useMediaPermission } from "./ClickToLoad.tsx";
import { findMediaKind, hasAudioExtension } from "./findMediaKind.ts";
import type { MediaKind } from "./probeMediaKind.ts";
import { getBoxStyle, VideoPlayer } from "./VideoPlayer.tsx";

interface MediaPlayerProps {
  src: string;
  /** The author, on whose servers a copy may lie. */
  pubkey?: string | undefined;
  className?: string | undefined;
  /** Loads although the user wants no media loaded. */
  mustLoad?: boolean;
  /** Of a film. */
  dim?: ImetaInfo["dim"];
  /** What a film shows, in its author's words. */
  alt?: string | undefined;
  /** Without it the medium itself tells what it is. */
  kind?: MediaKind;
}

/** Plays a film or a sound, once it may load. */
export function MediaPlayer({ mustLoad = false, ...props }: MediaPlayerProps) {
  const t = useMessages();
  const [isAllowed, allow] = useMediaPermission(props.src, mustLoad);
  if (!isAllowed) return <ClickToLoad text={t("Click to load media")} onLoad={allow} />;
  // A kind that was found holds for this address and author only; a change of either starts
  // afresh.
  return <AllowedMedia key={`${props.src} ${props.pubkey}`} {...props} />;
}

/**
 * `source` gathers what both players take, while `dim` and `alt` go to films alone.
 */
function AllowedMedia({ kind: givenKind, dim, alt, ...source }: Omit<MediaPlayerProps, "mustLoad">) {
  const { src, pubkey, className } = source;
  const kind = useMediaKind(src, pubkey, givenKind);
  switch (kind) {
    case "audio":
      return <AudioPlayer {...source} />;
    case "video":
      return <VideoPlayer {...source} dim={dim} alt={alt} />;
    case "failed":
      return <ExternalLink url={src} justOpenLink />;
    // No kind yet: the search is running. The box already has a film's proportions, so less moves
    // when the film arrives.
    default:
      return (
        <div className={joinClasses("video video-pending", className)} style={getBoxStyle(dim)}>
          <Skeleton className="video-skeleton" />
        </div>
      );
  }
}

function useMediaKind(src: string, pubkey: string | undefined, givenKind: MediaKind | undefined) {
  const { allowInsecureConnection: isInsecureAllowed } = useUserPreferences();
  // A given kind wins over the file ending, and either one spares the search.
  const toldKind = givenKind ?? (hasAudioExtension(src) ? "audio" : undefined);
  const [foundKind, setFoundKind] = useState<MediaKind | "failed">();
  const isFailed = foundKind === "failed";

  // A failure changes `isFailed` and so runs this effect again, which then waits for the network
  // instead of searching at once. If the next search fails too, the state stays the same and the
  // listener stays in place for another try. The cleanup aborts the signal, which ends either the
  // search or the waiting.
  useEffect(() => {
    if (toldKind) return;
    const search = new AbortController();
    const start = async () => {
      const kind = await findMediaKind({ src, pubkey, isInsecureAllowed }, search.signal);
      // An answer that comes after the cleanup belongs to an old address or setting and is
      // dropped. An empty answer counts as failed.
      if (!search.signal.aborted) setFoundKind(kind ?? "failed");
    };
    // What failed without a network is looked for again with one.
    if (isFailed) search.signal.addEventListener("abort", listenOnline(start));
    else start();
    return () => search.abort();
  }, [src, pubkey, isInsecureAllowed, toldKind, isFailed]);

  return toldKind ?? foundKind;
}
