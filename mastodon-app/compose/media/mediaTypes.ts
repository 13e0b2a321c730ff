import { getCurrentInstanceConfiguration } from "../../core/api/instance.ts";

const split = (type: string) => type.split("/") as [main: string, subtype?: string];

/**
 * Whether the server takes a type of file; one without a list takes all. Platforms and servers don't agree whether an
 * "ogg" is a sound or a film.
 */
export function isMimeTypeSupported(type: string, supported: readonly string[] | undefined): boolean {
  if (!supported || supported.includes(type)) return true;
  const [, subtype] = split(type);
  return supported.some((known) => split(known)[1] === subtype);
}

/** "image", "video", "gifv" or "audio", from a media type or the server's own word. */
export function getMediaKind(type: string, supported: readonly string[] = []): string {
  const [main, subtype] = split(type);
  if (!subtype || supported.some((known) => split(known)[0] === main)) return main;
  return split(supported.find((known) => split(known)[1] === subtype) ?? type)[0];
}

/** How some servers say that they take every file */
const ANY_TYPE = "application/octet-stream";

export interface MediaLimits {
  maxAttachments: number;
  supportedMimeTypes: readonly string[] | undefined;
  descriptionLimit: number;
  imageSizeLimit?: number;
  imageMatrixLimit?: number;
  videoSizeLimit?: number;
  videoMatrixLimit?: number;
}

export function getMediaLimits(): MediaLimits {
  const { statuses, mediaAttachments } = getCurrentInstanceConfiguration();
  const limits: Partial<MediaLimits> = { ...mediaAttachments };
  const supported = mediaAttachments?.supportedMimeTypes ?? [];
  const isAnyTaken = supported.length === 0 || supported.includes(ANY_TYPE);
  return {
    ...mediaAttachments,
    maxAttachments: statuses.maxMediaAttachments ?? Infinity,
    supportedMimeTypes: isAnyTaken ? undefined : supported,
    descriptionLimit: limits.descriptionLimit ?? 1500,
  };
}

/** The size that a picture would have to have, in its own proportions. */
export function scaleToPixelLimit(pixels: number, limit: number, width: number, height: number) {
  const factor = Math.sqrt(limit / pixels);
  return { width: Math.floor(width * factor), height: Math.floor(height * factor) };
}
