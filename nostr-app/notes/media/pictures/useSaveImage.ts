/*
 * Fetches the file ahead on devices that can share it, because a share sheet must open at the
 * press, and hands it to saveImage.
 */
import { useEffect, useState } from "react";
import {
  canShareImageFiles,
  fetchImageFile,
  type PrefetchedImage,
  type SaveAs,
  saveImage,
} from "./saveImage.ts";

/** What saves the picture on view. On phones its file is fetched as soon as it shows. */
export function useSaveImage(url: string | undefined, isOpen: boolean): (saveAs: SaveAs) => Promise<void> {
  // The address is held with its file: after a swipe the old file must not be saved for the new
  // picture.
  const [held, setHeld] = useState<{ url: string; image: PrefetchedImage }>();

  useEffect(() => {
    if (!isOpen || !url || !canShareImageFiles()) return;
    const search = new AbortController();
    fetchImageFile(url, search.signal).then(
      (image) => {
        if (!search.signal.aborted) setHeld({ url, image });
      },
      () => {
        if (!search.signal.aborted) setHeld(undefined);
      },
    );
    return () => search.abort();
  }, [url, isOpen]);

  return async (saveAs) => {
    if (url) await saveImage(url, held?.url === url ? held.image : undefined, saveAs);
  };
}
