import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { getImetaInfosFromEvent } from "../../services/events/imeta.ts";
import { useStepwiseItems } from "../../ui/lists/useStepwiseItems.tsx";
import { Content } from "../content/Content.tsx";
import { ImageGallery } from "../media/pictures/ImageGallery.tsx";

const SHOWN_STEP = 30;

/** A note that is pictures above all. */
export function PictureNote({ event, className }: { event: NostrEvent; className?: string }) {
  const images = useMemo(() => getImetaInfosFromEvent(event), [event]);
  const { visibleItems, restMark } = useStepwiseItems(images, SHOWN_STEP);
  return (
    <div className={className}>
      <Content event={event} />
      {images.length > 0 && <ImageGallery images={images} end={visibleItems.length} />}
      {restMark}
    </div>
  );
}
