import { useEffect, useMemo, useState } from "react";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import type { ImetaInfo } from "../../../services/events/imeta.ts";
import { resolveImageUrl } from "../../../services/resolveImageUrl.ts";
import { imageUrlResolver } from "../../../services/singletons.ts";

/** So many pictures to each side of the one on view are made ready. */
const NEIGHBOURS = 2;
/** Shows as a broken picture. */
const REFUSED = "data:,";

function loadPicture(url: string): Promise<boolean> {
  const picture = document.createElement("img");
  return new Promise((resolve) => {
    picture.onload = () => resolve(true);
    picture.onerror = () => resolve(false);
    picture.src = url;
  });
}

/** The first of a picture's places where it really is; none when it is nowhere. */
async function findPicture({ url, pubkey }: ImetaInfo, signal: AbortSignal): Promise<string | undefined> {
  let candidate: string | undefined = pubkey ? imageUrlResolver.getValidUrl(url, pubkey) : url;
  while (candidate && !signal.aborted) {
    if (await loadPicture(candidate)) {
      imageUrlResolver.markAsSuccess(url, candidate);
      return candidate;
    }
    candidate = pubkey ? await imageUrlResolver.tryNextUrl(url, candidate) : undefined;
  }
  return undefined;
}

/**
 * The addresses under which pictures show large: those under which they have loaded in the text, and for the others
 * those that are found once one comes near them.
 */
export function useSlides(images: readonly ImetaInfo[], index: number): string[] {
  const { allowInsecureConnection } = useUserPreferences();
  const [found, setFound] = useState<ReadonlyMap<string, string>>(new Map());

  useEffect(() => {
    const search = new AbortController();
    const near = images.slice(Math.max(0, index - NEIGHBOURS), index + NEIGHBOURS + 1);
    for (const image of near) {
      if (resolveImageUrl(image.url, image.pubkey, allowInsecureConnection).error) continue;
      findPicture(image, search.signal).then((url) => {
        if (url && !search.signal.aborted) setFound((known) => new Map(known).set(image.url, url));
      });
    }
    return () => search.abort();
  }, [images, index, allowInsecureConnection]);

  return useMemo(
    () =>
      images.map(
        ({ url, pubkey }) =>
          found.get(url) ?? resolveImageUrl(url, pubkey, allowInsecureConnection).url ?? REFUSED,
      ),
    [images, found, allowInsecureConnection],
  );
}
