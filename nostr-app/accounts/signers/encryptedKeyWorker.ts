/*
 * Converts keys off the page's thread, with one answer per message.
 */
import { changeForm, type KeyWork } from "./encryptedKeyWork.ts";

self.addEventListener("message", ({ data }: MessageEvent<KeyWork>) => self.postMessage(changeForm(data)));
