import type { Messages } from "@lingui/core";
import { catalogFiles } from "../../locales/catalogs.ts";
import { settings } from "../../settings.ts";
import { store } from "../storage/store.ts";
import { getClientAddress } from "../util/clientAddress.ts";
import { isRecord } from "../util/isRecord.ts";
import { LatestRun } from "../util/latestRun.ts";
import { wait } from "../util/wait.ts";
import { catalogRuntime } from "./catalogRuntime.ts";
import { ALL_LOCALES, RIGHT_TO_LEFT_LOCALES } from "./locales.ts";

/**
 * A slow line must not keep the page empty: after this it starts in English, and changes when the catalog has come.
 */
const LONGEST_START_WAIT_MS = 5000;

/** Of two quick choices the newest wins, whichever catalog comes last. */
const activations = new LatestRun();

/**
 * Chooses the interface language of this page and waits until its texts are there. The first drawing waits for it.
 */
export async function initLang(): Promise<void> {
  const candidates = [
    new URLSearchParams(globalThis.location?.search).get("lang"),
    store.local.get("lang"),
    globalThis.navigator?.language,
    settings.MIRELO_DEFAULT_LANG,
  ];
  const code = candidates.find((candidate) => candidate && ALL_LOCALES.includes(candidate)) ?? "en";
  await Promise.race([activateLang(code), wait(LONGEST_START_WAIT_MS)]);
}

/** Shows the interface in another language; in English when there is no catalog or it can't be loaded. */
export async function activateLang(code = "en"): Promise<void> {
  const loaded = await activations.run(async () => ({ messages: await loadMessages(code) }));
  if (loaded?.messages) catalogRuntime.loadAndActivate({ locale: code, messages: loaded.messages });
  else if (loaded) catalogRuntime.activate("en");
}

async function loadMessages(code: string): Promise<Messages | undefined> {
  const file = Object.hasOwn(catalogFiles, code) ? catalogFiles[code] : undefined;
  if (!file) return undefined;
  try {
    const catalog: unknown = await import(/* @vite-ignore */ getClientAddress(file).href);
    return isRecord(catalog) && isMessages(catalog.messages) ? catalog.messages : undefined;
  } catch {
    return undefined;
  }
}

function isMessages(value: unknown): value is Messages {
  return isRecord(value);
}

catalogRuntime.on("change", () => {
  const page = globalThis.document?.documentElement;
  if (!page || !catalogRuntime.locale) return;
  page.lang = catalogRuntime.locale;
  page.dir = RIGHT_TO_LEFT_LOCALES.includes(catalogRuntime.locale) ? "rtl" : "ltr";
});
