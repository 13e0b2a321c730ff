import type { ReactNode } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { ImetaInfo } from "../../../services/events/imeta.ts";
import { isRepeatedPress } from "../../../ui/controls/repeatedPress.ts";
import { Image } from "../../../ui/images/Image.tsx";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { loadLightbox } from "./Lightbox.tsx";
import "./Picture.css";

interface PictureProps {
  image: ImetaInfo;
  className?: string | undefined;
  classNames?: { wrapper?: string; skeleton?: string } | undefined;
  errorPlaceholder?: ReactNode;
  onOpen: () => void;
}

/** A picture of a text that opens large. */
export function Picture({ image, className, classNames, errorPlaceholder, onOpen }: PictureProps) {
  const t = useMessages();
  // What it can't load yet it loads, and reports, when it opens.
  const warmUp = () => void loadLightbox().catch(() => {});
  return (
    <button
      type="button"
      className={joinClasses("picture", classNames?.wrapper)}
      data-sized={image.dim ? true : undefined}
      aria-label={image.alt ? `${t("Image")}: ${image.alt}` : t("Image")}
      onPointerEnter={warmUp}
      onFocus={warmUp}
      onClick={(event) => {
        event.stopPropagation();
        event.preventDefault();
        // The second press of two was for the line that stood here until the first; a key has no second one.
        if (event.detail === 0 || !isRepeatedPress()) onOpen();
      }}
    >
      <Image
        image={image}
        loading="lazy"
        className={className}
        classNames={{
          wrapper: "picture-box",
          errorPlaceholder: "picture-missing",
          ...(classNames?.skeleton && { skeleton: classNames.skeleton }),
        }}
        {...(errorPlaceholder !== undefined && { errorPlaceholder })}
      />
    </button>
  );
}
