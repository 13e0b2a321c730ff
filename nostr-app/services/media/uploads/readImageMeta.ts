import { base64 } from "@scure/base";
import { rgbaToThumbHash } from "thumbhash";

/** What a thumbhash can be made of at most. */
const MAX_THUMB_SIZE = 100;

export interface ImageMeta {
  /** Width and height as "800x600". */
  dim: string;
  thumbHash?: string;
}

function createThumbHash(picture: ImageBitmap): string | undefined {
  const scale = Math.min(1, MAX_THUMB_SIZE / Math.max(picture.width, picture.height));
  const [width, height] = [picture.width, picture.height].map((size) =>
    Math.max(1, Math.round(size * scale)),
  );
  if (!width || !height) return undefined;
  const context = new OffscreenCanvas(width, height).getContext("2d");
  if (!context) return undefined;
  context.drawImage(picture, 0, 0, width, height);
  return base64.encode(rgbaToThumbHash(width, height, context.getImageData(0, 0, width, height).data));
}

/** The size that a picture is shown in, and a tiny copy of it; nothing for other files. */
export async function readImageMeta(file: Blob): Promise<ImageMeta | undefined> {
  if (!file.type.startsWith("image/")) return undefined;
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return undefined;
  try {
    const thumbHash = createThumbHash(picture);
    return { dim: `${picture.width}x${picture.height}`, ...(thumbHash && { thumbHash }) };
  } finally {
    picture.close();
  }
}
