import { untilOnline } from "./untilOnline.ts";

const RETRY_AFTER_MS = 30_000;

/** For code that comes by itself, while nobody waits for it: asks again until it is there. */
export async function untilLoaded<T>(load: () => Promise<T>): Promise<T> {
  while (true) {
    try {
      return await load();
    } catch (error) {
      console.error("A part of the client could not be loaded yet:", error);
      await untilOnline(RETRY_AFTER_MS);
    }
  }
}
