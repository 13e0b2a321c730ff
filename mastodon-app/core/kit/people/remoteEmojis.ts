import PQueue from "p-queue";
import type { EmojiPicture } from "../../content/customEmoji.ts";
import { fetchWhole } from "../../util/fetchWhole.ts";
import { isRecord } from "../../util/isRecord.ts";
import { limitAnswer } from "../../util/limitAnswer.ts";

const MAX_ENTRIES = 30;
const TIMEOUT_MS = 10_000;
/** More than anybody has in one text. Each can cost a request, to whatever address its server names. */
const MAX_EMOJIS = 50;
const LONGEST_ANSWER = 1_000_000;
const LONGEST_PICTURE = 5_000_000;
/** In points: a small file can hold a picture as large as a house. */
const LARGEST_PICTURE = 1_000_000;

/** By address and text */
const known = new Map<string, EmojiPicture[]>();
const pending = new Map<string, Promise<EmojiPicture[]>>();
const queue = new PQueue({ concurrency: 2, intervalCap: 2, interval: 1000 });

/** The first picture of an animation as an address of its own; null when there is none. */
export async function gifToStaticImage(address: string): Promise<string | null> {
  try {
    const options = { referrerPolicy: "no-referrer", limitMs: TIMEOUT_MS } as const;
    const picture = await fetchWhole(
      address,
      async (answer) => (await limitAnswer(answer, LONGEST_PICTURE)).blob(),
      options,
    );
    // The platform takes the first frame of an animated picture.
    const frame = await createImageBitmap(picture);
    if (frame.width * frame.height > LARGEST_PICTURE) {
      frame.close();
      return null;
    }
    const canvas = document.createElement("canvas");
    canvas.width = frame.width;
    canvas.height = frame.height;
    canvas.getContext("2d")?.drawImage(frame, 0, 0);
    frame.close();
    return canvas.toDataURL("image/png");
  } catch {
    return null;
  }
}

async function readEmoji(tag: unknown): Promise<EmojiPicture | undefined> {
  if (!isRecord(tag) || !isRecord(tag.icon) || typeof tag.icon.url !== "string") return undefined;
  const { url, mediaType } = tag.icon;
  const staticUrl = mediaType === "image/gif" ? await gifToStaticImage(url) : null;
  return { shortcode: readShortcode(tag), url, ...(staticUrl ? { staticUrl } : {}) };
}

const readShortcode = ({ name }: Record<string, unknown>) => String(name).replace(/^:|:$/g, "");

async function requestEmojis(address: string, text: string): Promise<EmojiPicture[]> {
  const object: unknown = await fetchWhole(
    address,
    async (answer) => (await limitAnswer(answer, LONGEST_ANSWER)).json(),
    {
      headers: { accept: "application/activity+json" },
      referrerPolicy: "no-referrer",
      limitMs: TIMEOUT_MS,
    },
  );
  const tags = isRecord(object) && Array.isArray(object.tag) ? object.tag : [];
  // An account lists those of its whole biography.
  const isWanted = (tag: unknown) =>
    isRecord(tag) && tag.type === "Emoji" && text.includes(`:${readShortcode(tag)}:`);
  const emojis: EmojiPicture[] = [];
  // One by one: there is no room for fifty large pictures at once.
  for (const tag of tags.filter(isWanted).slice(0, MAX_EMOJIS)) {
    const emoji = await readEmoji(tag);
    if (emoji) emojis.push(emoji);
  }
  return emojis;
}

const describe = (address: string, text: string) => `${address} ${text}`;

export function getRemoteEmojis(address: string, text: string): EmojiPicture[] | undefined {
  return known.get(describe(address, text));
}

/** The custom emoji of a text that its account or post lists on its own server. None when that server doesn't say. */
export async function fetchRemoteEmojis(address: string, text: string): Promise<EmojiPicture[]> {
  const key = describe(address, text);
  const earlier = known.get(key) ?? pending.get(key);
  if (earlier) return earlier;
  const request = queue.add(() => requestEmojis(address, text), { throwOnTimeout: true });
  pending.set(key, request);
  try {
    const emojis = await request;
    const [oldest] = known.keys();
    if (oldest !== undefined && known.size >= MAX_ENTRIES) known.delete(oldest);
    known.set(key, emojis);
    return emojis;
  } catch {
    return [];
  } finally {
    pending.delete(key);
  }
}
