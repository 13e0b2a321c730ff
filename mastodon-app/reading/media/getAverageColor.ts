import { getBlurHashAverageColor } from "fast-blurhash";
import { memoize } from "../../core/util/memoize.ts";

/** The colour that stands where a picture is about to come. */
export const getAverageColor = memoize((blurhash: string | null | undefined): string | undefined => {
  if (!blurhash) return undefined;
  try {
    return `rgb(${getBlurHashAverageColor(blurhash).join(",")})`;
  } catch {
    return undefined;
  }
});
