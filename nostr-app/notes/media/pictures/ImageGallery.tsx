import { useState } from "react";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import type { ImetaInfo } from "../../../services/events/imeta.ts";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { ImageWithLightbox } from "./ImageWithLightbox.tsx";
import { Lightbox } from "./Lightbox.tsx";
import { Picture } from "./Picture.tsx";
import "./ImageGallery.css";

interface ImageGalleryProps {
  /** All pictures of a text: whoever opens one can swipe through all. */
  images: readonly ImetaInfo[];
  /** Those drawn here: from `start` up to but not including `end`. */
  start?: number;
  end?: number;
  className?: string | undefined;
  /** Loads although the user wants no media loaded. */
  mustLoad?: boolean;
}

/** A picture in its own proportions, or several as a grid of squares. */
export function ImageGallery({
  images,
  start = 0,
  end = images.length,
  className,
  mustLoad = false,
}: ImageGalleryProps) {
  const { autoLoadMedia } = useContentPolicy();
  const [openIndex, setOpenIndex] = useState<number>();
  const drawn = images.slice(start, end);

  if (!mustLoad && !autoLoadMedia)
    return drawn.map((image, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a text may show one picture twice
      <ImageWithLightbox key={index} image={image} className={className} />
    ));
  const isSingle = drawn.length === 1;
  return (
    <div
      className={joinClasses(isSingle ? "gallery-single" : "gallery", className)}
      data-columns={drawn.length === 2 || drawn.length === 4 ? 2 : 3}
    >
      {drawn.map((image, index) => (
        <Picture
          // biome-ignore lint/suspicious/noArrayIndexKey: as above
          key={index}
          image={image}
          onOpen={() => setOpenIndex(start + index)}
        />
      ))}
      {openIndex !== undefined && (
        <Lightbox
          images={images}
          index={openIndex}
          onIndexChange={setOpenIndex}
          onClose={() => setOpenIndex(undefined)}
        />
      )}
    </div>
  );
}
