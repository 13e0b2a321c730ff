const MIN_POST_MEDIA_ASPECT_RATIO = 1 / 2;
/** Far more than clients let people write */
const MAX_ALT_TEXT_LENGTH = 5000;

/** Where a picture can't be loaded, browsers lay out the whole text in its place, and some are endless. */
export function getAltText({ alt }: { alt?: string | null | undefined }): string {
  return alt?.slice(0, MAX_ALT_TEXT_LENGTH) ?? "";
}

/** Width over height, at most twice as tall as wide; null when the post doesn't say. */
export function getPostMediaAspectRatio(media: {
  aspectRatio?: { width: number; height: number } | undefined;
}): number | null {
  if (!media.aspectRatio) return null;
  const ratio = media.aspectRatio.width / media.aspectRatio.height;
  return Number.isFinite(ratio) && ratio > 0 ? Math.max(ratio, MIN_POST_MEDIA_ASPECT_RATIO) : null;
}
