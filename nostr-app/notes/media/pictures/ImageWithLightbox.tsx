/*
 * Shows a placeholder until loading is allowed or pressed for, then the picture, and over it the
 * large view while that is open.
 */
import { type ReactNode, useMemo, useState } from "react";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { ImetaInfo } from "../../../services/events/imeta.ts";
import { useEntryState } from "../../../ui/lists/useEntryState.ts";
import { ClickToLoad } from "../ClickToLoad.tsx";
import { Lightbox } from "./Lightbox.tsx";
import { Picture } from "./Picture.tsx";

interface ImageWithLightboxProps {
  image: ImetaInfo;
  /**
   * This and the next two go on to Picture untouched, gathered in `look`.
   */
  className?: string | undefined;
  classNames?: { wrapper?: string; skeleton?: string };
  errorPlaceholder?: ReactNode;
  /** Loads although the user wants no media loaded. */
  ignoreAutoLoadPolicy?: boolean;
}

/** One picture that opens large. */
export function ImageWithLightbox({ image, ignoreAutoLoadPolicy = false, ...look }: ImageWithLightboxProps) {
  const t = useMessages();
  const { autoLoadMedia } = useContentPolicy();
  // A picture that is there stays when the network, and with it the policy, changes.
  const [isLoaded, setIsLoaded] = useEntryState(`image ${image.url}`, ignoreAutoLoadPolicy || autoLoadMedia);
  const [isOpen, setIsOpen] = useState(false);
  // The slides are searched for anew whenever the array changes, so it must stay the same one
  // between renders as long as the picture does.
  const images = useMemo(() => [image], [image]);

  // Must stay below the hooks, which React needs in the same order at every render.
  if (!isLoaded) return <ClickToLoad text={t("Click to load image")} onLoad={() => setIsLoaded(true)} />;
  return (
    <>
      <Picture image={image} onOpen={() => setIsOpen(true)} {...look} />
      {isOpen && (
        <Lightbox images={images} index={0} onIndexChange={() => {}} onClose={() => setIsOpen(false)} />
      )}
    </>
  );
}
