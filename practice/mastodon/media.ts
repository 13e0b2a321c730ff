import { encode } from "blurhash";
import sharp from "sharp";
import { drawAvatar, drawScene } from "../shared/pictures.ts";
import { readSampleVideo } from "../shared/sampleVideo.ts";
import { ringBell } from "../shared/sounds.ts";
import { EMOJI_DRAWINGS } from "./emojiDrawings.ts";

export interface StoredFile {
  bytes: Buffer;
  type: string;
}

const stored = new Map<string, StoredFile>();
let uploads = 0;

const TYPES: Record<string, string> = {
  jpg: "image/jpeg",
  png: "image/png",
  gif: "image/gif",
  webp: "image/webp",
  mp4: "video/mp4",
  wav: "audio/wav",
};

/** Keeps an uploaded file and gives its name. */
export async function storeFile(file: File): Promise<string> {
  const ending = file.type.split("/")[1]?.replace("jpeg", "jpg") ?? "bin";
  const name = `upload-${++uploads}.${ending}`;
  stored.set(name, { bytes: Buffer.from(await file.arrayBuffer()), type: file.type });
  return name;
}

export async function measurePicture(
  name: string,
): Promise<{ width: number; height: number; blurhash: string | null }> {
  const file = await getFile(name);
  try {
    const { width = 0, height = 0 } = await sharp(file?.bytes).metadata();
    const { data, info } = await sharp(file?.bytes)
      .resize(32, 32, { fit: "fill" })
      .ensureAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true });
    return { width, height, blurhash: encode(new Uint8ClampedArray(data), info.width, info.height, 4, 3) };
  } catch {
    return { width: 0, height: 0, blurhash: null };
  }
}

export const SCENES = ["sea", "hills", "night", "bread", "pots", "tiles", "town", "bird"] as const;
export const SHAPES = ["face", "bird", "hills", "boat", "tag", "dog", "moon", "cup"] as const;

const sumUp = (text: string) => [...text].reduce((sum, letter) => sum + letter.charCodeAt(0) * 37, 0);

/** A painted tile: its number decides which of the sixteen fields have the second colour. */
function drawTile(number: number): string {
  const colour = `hsl(${(number * 47) % 360} 55% 42%)`;
  const fields = Array.from({ length: 16 }, (_, field) => {
    const mirrored = field % 4 < 2 ? field : field - (field % 4) + 3 - (field % 4);
    const isPainted = ((number * 2654435761) >>> (mirrored + 3)) % 2 === 1;
    return isPainted
      ? `<rect x="${(field % 4) * 25}" y="${Math.floor(field / 4) * 25}" width="25" height="25"/>`
      : "";
  });
  return `<rect width="100" height="100" rx="10" fill="#f3ede0"/><g fill="${colour}">${fields.join("")}</g>`;
}

async function drawEmoji(name: string): Promise<Buffer | undefined> {
  const drawing = name.startsWith("tile_") ? drawTile(Number(name.slice(5))) : EMOJI_DRAWINGS[name];
  if (!drawing) return undefined;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${drawing}</svg>`;
  return sharp(Buffer.from(svg)).resize(96, 96).png().toBuffer();
}

/** The names tell what to draw: "face-otto-dog.jpg", "scene-hills-800x600-3.jpg", "emoji-teapot.png". */
async function make(name: string): Promise<Buffer | undefined> {
  const [kind, first = "", second = "", third = ""] = name.replace(/\.\w+$/, "").split("-");
  const [width = 600, height = 400] = second.split("x").map(Number);
  if (kind === "face") {
    const shape = SHAPES.find((each) => each === second) ?? "face";
    return drawAvatar({ hue: (sumUp(first) * 7) % 360, shape }, first);
  }
  const scene = SCENES.find((each) => each === first);
  if (kind === "scene") return scene && drawScene(scene, width, height, third);
  if (kind === "emoji") return drawEmoji(first);
  if (kind === "film") return readSampleVideo();
  if (kind === "bell") return ringBell([440, 554, 659, 880]);
  if (kind === "missing")
    return sharp({ create: { width: 200, height: 200, channels: 3, background: "#b8c4be" } })
      .png()
      .toBuffer();
  return undefined;
}

export async function getFile(name: string): Promise<StoredFile | undefined> {
  const known = stored.get(name);
  if (known) return known;
  const made = await make(name);
  if (!made) return undefined;
  const ending = name.split(".").pop() ?? "";
  const bytes = ending === "webp" || ending === "gif" ? await sharp(made).toFormat(ending).toBuffer() : made;
  const file = { bytes, type: TYPES[ending] ?? "application/octet-stream" };
  stored.set(name, file);
  return file;
}
