/*
 * Words the warnings for files above the server's limits, and gives undefined where there is
 * nothing to warn of. The check of bytes needs just the attachment, while that of dimensions needs
 * a width and height from whoever has loaded the file.
 */
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { t } from "../../core/i18n/t.ts";
import { formatBytes, getNumberFormat } from "../../core/kit/numbers.ts";
import type { ComposeAttachment } from "../form/fields.ts";
import { getMediaLimits, scaleToPixelLimit } from "./mediaTypes.ts";

/** Servers may refuse files that are too large, or take long for them. */
export function getSizeWarning({ size, file }: ComposeAttachment, kind: string): string | undefined {
  const { imageSizeLimit, videoSizeLimit } = getMediaLimits();
  const bytes = size ?? file?.size;
  // Other kinds, such as "audio" and "gifv", have no limit here and so never get this warning.
  const limit = kind === "image" ? imageSizeLimit : kind === "video" ? videoSizeLimit : undefined;
  if (!bytes || !limit || bytes <= limit) return undefined;
  return t(
    "File size too large. Uploading might encounter issues. Try reduce the file size from {0} to {1} or lower.",
    [formatBytes(bytes), formatBytes(limit)],
  );
}

export function getDimensionWarning(
  width: number,
  height: number,
  limit: number | undefined,
): string | undefined {
  const pixels = width * height;
  // Exactly at the limit is still allowed; a missing or zero limit turns the check off.
  if (!limit || pixels <= limit) return undefined;
  const smaller = scaleToPixelLimit(pixels, limit, width, height);
  const format = (number: number) => getNumberFormat(getInterfaceLanguage(), {}).format(number);
  return t(
    "Dimension too large. Uploading might encounter issues. Try reduce dimension from {0}×{1}px to {2}×{3}px.",
    [width, height, smaller.width, smaller.height].map(format),
  );
}
