import type { DeviceStore } from "../../services/settings/deviceStore.ts";
import { parseJson, readTexts } from "../../services/settings/formats.ts";

const SENT_POSTS_KEY = "sentPostIds";
const MAX_SENT_POSTS = 100;

/** The posts that relays have taken lately: another tab may still show one of them as a draft. */
export function createSentPosts(device: DeviceStore) {
  const list = () => readTexts(parseJson(device.read(SENT_POSTS_KEY))) ?? [];
  return {
    has: (id: string): boolean => list().includes(id),
    add(id: string): void {
      const others = list().filter((other) => other !== id);
      device.write(SENT_POSTS_KEY, JSON.stringify([...others, id].slice(-MAX_SENT_POSTS)));
    },
  };
}
