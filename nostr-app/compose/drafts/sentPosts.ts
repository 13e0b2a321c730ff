import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import type { DeviceStore } from "../../services/settings/deviceStore.ts";
import { parseJson, readTexts } from "../../services/settings/formats.ts";

const SENT_POSTS_KEY = "sentPosts";
const MAX_SENT_POSTS = 100;

type Words = Pick<DraftEvent, "kind" | "content" | "tags">;

/** Tags whose last value somebody has written. */
const WRITTEN_TAGS = ["comment", "option"];

/** The same for two events that say the same, whenever and with whatever work they were made. */
export function getWordsHash({ kind, content, tags }: Words): string {
  const written = tags.filter(([name = ""]) => WRITTEN_TAGS.includes(name)).map((tag) => tag.at(-1));
  return bytesToHex(sha256(utf8ToBytes(JSON.stringify([kind, content, written]))));
}

export type SentPosts = ReturnType<typeof createSentPosts>;

/** The posts that relays have taken lately: another tab may still show one of them as a draft. */
export function createSentPosts(device: DeviceStore) {
  const list = () => readTexts(parseJson(device.read(SENT_POSTS_KEY))) ?? [];
  const isOf = (id: string) => (post: string) => post.startsWith(`${id} `);
  return {
    has: (id: string): boolean => list().some(isOf(id)),
    hasWords: (id: string, words: Words): boolean => list().includes(`${id} ${getWordsHash(words)}`),
    add(id: string, words: Words): void {
      const others = list().filter((post) => !isOf(id)(post));
      const all = [...others, `${id} ${getWordsHash(words)}`];
      device.write(SENT_POSTS_KEY, JSON.stringify(all.slice(-MAX_SENT_POSTS)));
    },
  };
}
