import { wait } from "../../util/wait.ts";
import { browserTranslate, hasBrowserTranslator } from "./browserTranslate.ts";
import { ATTEMPT_TIMEOUT_MS, parlonTranslate } from "./parlonTranslate.ts";
import type { Translate, Translation } from "./translation.ts";
import { takeTurns } from "./translationQueue.ts";

async function translateOnDevice(text: string, source: string, target: string): Promise<Translation> {
  // The browser may have to download the language first, and all others wait for their turn.
  const end = wait(ATTEMPT_TIMEOUT_MS).then(() => ({ error: new Error("No translation in time") }));
  const result = await Promise.race([browserTranslate(text, source, target), end]);
  if ("error" in result) throw result.error;
  return result;
}

async function translateAnywhere(text: string, source: string, target: string): Promise<Translation> {
  if (!hasBrowserTranslator()) return parlonTranslate(text, source, target);
  return translateOnDevice(text, source, target).catch(() => parlonTranslate(text, source, target));
}

/** For translations that nobody has asked for: they wait for their turn. */
export const translateInTurn: Translate = takeTurns(translateAnywhere);

const translateOnDeviceInTurn = takeTurns(translateOnDevice, true);

/** For a press: on the device if it can, else by the proxies at once. */
export const translateNow: Translate = async (text, source, target, signal) => {
  if (hasBrowserTranslator()) {
    const result = await translateOnDeviceInTurn(text, source, target, signal).catch(() => undefined);
    signal?.throwIfAborted();
    if (result) return result;
  }
  return parlonTranslate(text, source, target);
};
