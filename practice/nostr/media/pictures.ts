import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { encode } from "blurhash";
import sharp from "sharp";
import { drawScene } from "../../shared/pictures.ts";
import type { Picture } from "../seed/types.ts";
import { toSha256 } from "./files.ts";

const MAX_WIDTH = 1000;
const DRAWING_CODE = join(import.meta.dirname, "../../shared/pictures.ts");

export interface DrawnPicture {
  picture: Picture;
  bytes: Buffer;
  sha256: string;
  blurhash: string;
  width: number;
  height: number;
}

async function createBlurhash(bytes: Buffer): Promise<string> {
  const { data, info } = await sharp(bytes)
    .resize(32, 32, { fit: "fill" })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return encode(new Uint8ClampedArray(data), info.width, info.height, 4, 3);
}

async function draw(picture: Picture, seed: string, folder: string): Promise<DrawnPicture> {
  const scale = Math.min(1, MAX_WIDTH / picture.width);
  const width = Math.round(picture.width * scale);
  const height = Math.round(picture.height * scale);
  const path = join(folder, `${seed}-${picture.scene}-${width}x${height}`);
  try {
    const [bytes, blurhash] = await Promise.all([readFile(`${path}.jpg`), readFile(`${path}.txt`, "utf8")]);
    return { picture, bytes, sha256: toSha256(bytes), blurhash, width, height };
  } catch {
    const bytes = await drawScene(picture.scene, width, height, seed);
    const blurhash = await createBlurhash(bytes);
    // Where nothing can be stored, the next start draws again.
    await Promise.allSettled([writeFile(`${path}.jpg`, bytes), writeFile(`${path}.txt`, blurhash)]);
    return { picture, bytes, sha256: toSha256(bytes), blurhash, width, height };
  }
}

/** Draws pictures, or takes them from the folder where an earlier start has put them with the same code. */
export async function drawPictures(pictures: Picture[], folder: string): Promise<Map<Picture, DrawnPicture>> {
  const version = toSha256(await readFile(DRAWING_CODE)).slice(0, 10);
  const drawings = join(folder, `pictures-${version}`);
  await Promise.allSettled([mkdir(drawings, { recursive: true })]);
  const drawn = await Promise.all(
    pictures.map((picture, position) => draw(picture, `picture-${position}`, drawings)),
  );
  return new Map(drawn.map((each) => [each.picture, each]));
}
