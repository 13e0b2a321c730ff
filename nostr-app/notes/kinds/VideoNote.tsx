import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getImetaInfosFromEvent } from "../../services/events/imeta.ts";
import { parseVideoEventMetadata } from "../../services/events/metadataReaders.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { useStepwiseItems } from "../../ui/lists/useStepwiseItems.tsx";
import { Content } from "../content/Content.tsx";
import { HashtagLink } from "../inline/HashtagLink.tsx";
import { MediaPlayer } from "../media/MediaPlayer.tsx";
import "./VideoNote.css";

const ADDRESSABLE_KINDS: number[] = [
  AdditionalKind.ADDRESSABLE_NORMAL_VIDEO,
  AdditionalKind.ADDRESSABLE_SHORT_VIDEO,
];

const SHOWN_STEP = 10;

/** A film, with what its author says about it. */
export function VideoNote({ event, className }: { event: NostrEvent; className?: string }) {
  const films = useMemo(() => getImetaInfosFromEvent(event), [event]);
  const { visibleItems, restMark } = useStepwiseItems(films, SHOWN_STEP);
  const { title, tags } = ADDRESSABLE_KINDS.includes(event.kind)
    ? parseVideoEventMetadata(event)
    : { title: undefined, tags: [] };
  return (
    <div className={className}>
      {title && (
        <h3 className="video-note-title" dir="auto" title={title}>
          {shortenText(title)}
        </h3>
      )}
      <Content event={event} />
      {tags.length > 0 && (
        <div className="video-note-tags">
          {tags.map((tag) => (
            <HashtagLink key={tag} hashtag={tag} />
          ))}
        </div>
      )}
      {visibleItems.map(({ url, pubkey, dim, alt }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a note may name one film twice
        <div key={index}>
          <MediaPlayer src={url} pubkey={pubkey} dim={dim} alt={alt} />
        </div>
      ))}
      {restMark}
    </div>
  );
}
