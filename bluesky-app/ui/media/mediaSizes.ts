const MIN_POST_MEDIA_ASPECT_RATIO = 1 / 2;

/** Width over height, at most twice as tall as wide; null when the post doesn't say. */
export function getPostMediaAspectRatio(media: {
  aspectRatio?: { width: number; height: number } | undefined;
}): number | null {
  if (!media.aspectRatio) return null;
  const ratio = media.aspectRatio.width / media.aspectRatio.height;
  return Number.isFinite(ratio) && ratio > 0 ? Math.max(ratio, MIN_POST_MEDIA_ASPECT_RATIO) : null;
}
