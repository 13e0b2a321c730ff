import { reloadPage } from "../pageLife/leavePage.ts";
import { hasJustReloaded, noteReload } from "../pageLife/ownReloads.ts";
import { loadUntilBack } from "../utils/waiting/untilBack.ts";
import { wait } from "../utils/waiting/waiting.ts";
import { waitForLaterStyles } from "./laterStyles.ts";

/*
 * What the first page does without is loaded when it is needed:
 * - `withModule` opens what was pressed, unless the user has gone on meanwhile, and tells of a failure;
 * - `loadForPress` gives the code to whoever opens it in their own way and has words for a failure, `loadOrTell` to
 *   whoever has none;
 * - `addFromModule` adds what nobody has asked for, and `offerFromModule` does so for a sheet;
 * - `loadModule` is for code that shows nothing.
 * `loadedLater` makes an object whose operations load its code, `loadOnce` lets all callers share one load.
 */

/**
 * Loads code that the first page did without. Some browsers remember until the next reload that a module could not be
 * fetched; under another address they ask for it again. So `load` must import the module and do nothing else.
 */
export async function loadModule<Module>(load: () => Promise<Module>): Promise<Module> {
  // What a module itself imports can't be asked for under another address, so it must not fail even once.
  if (globalThis.hasAllModules === false && !navigator.onLine)
    throw new TypeError("No module comes while offline");
  try {
    return await loadUntilBack(load);
  } catch (error) {
    const address = /https?:\/\/\S+$/.exec(error instanceof Error ? error.message : "")?.[0];
    if (!address || !navigator.onLine) throw error;
    return import(/* @vite-ignore */ `${address}?again=${Date.now()}`);
  }
}

/** For what is seen: the home page's first posts come without the styles of all else. */
async function loadStyledModule<Module>(load: () => Promise<Module>): Promise<Module> {
  const [module] = await Promise.all([loadModule(load), waitForLaterStyles()]);
  return module;
}

let tellOfFailure = (): unknown => undefined;

/** Gives the client the words for a press that came to nothing, because its code could not be fetched. */
export function setPressFailureNotice(tell: () => unknown): void {
  tellOfFailure = tell;
}

/** For what a press opens: when its code can't be fetched the next press tries again. */
export function loadForPress<Module>(load: () => Promise<Module>): Promise<Module> {
  return loadStyledModule(load).catch(reloadForModule);
}

/** The same for whoever has no words of his own for a failure. */
export async function loadOrTell<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await loadForPress(load);
  } catch (error) {
    tellOfFailure();
    throw error;
  }
}

let newestPress = 0;

/** Opens what was pressed last. Whoever pressed again while the code was coming, or went on, doesn't want the rest. */
export async function withModule<Module>(
  load: () => Promise<Module>,
  use: (module: Module) => unknown,
): Promise<void> {
  newestPress += 1;
  const press = newestPress;
  const { href } = window.location;
  try {
    const module = await loadOrTell(load);
    if (press === newestPress && href === window.location.href) await use(module);
  } catch (error) {
    console.error("Could not open what was asked for", error);
  }
}

/** For what nobody has asked for: without its code the page is only a little poorer. */
export async function addFromModule<Module>(
  load: () => Promise<Module>,
  use: (module: Module) => unknown,
): Promise<void> {
  try {
    await use(await loadStyledModule(load));
  } catch (error) {
    console.warn("Something is missing from the page", error);
  }
}

/** The same for a sheet: it stays away when the user has opened something, or asked for it, meanwhile. */
export async function offerFromModule<Module>(
  load: () => Promise<Module>,
  use: (module: Module) => unknown,
): Promise<void> {
  const press = newestPress;
  // Code asked for before would be lost to the whole page when the network goes meanwhile, and take time from the posts.
  await globalThis.allModules;
  await addFromModule(load, async (module) => {
    if (press === newestPress && !document.querySelector("dialog[open]")) await use(module);
  });
}

const RELOADED_AT = "module-reloaded-at";
const ANSWER_LIMIT_MS = 5000;

/** When also what a module itself imports could not be fetched, only a new page gets it; once, in case it is gone. */
export async function reloadForModule(error: unknown): Promise<never> {
  // Each browser has words of its own for it.
  const isModuleMissing = error instanceof TypeError;
  if (!isModuleMissing || !navigator.onLine || hasJustReloaded(RELOADED_AT)) throw error;
  // A reload while nobody answers would end on the browser's own error page.
  const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
  const answer = await fetch("/version.json", { cache: "no-store", signal }).catch(() => null);
  if (!answer?.ok || !noteReload(RELOADED_AT)) throw error;
  void reloadPage();
  // Somebody may stay for the sake of what is typed here.
  await wait(ANSWER_LIMIT_MS);
  throw error;
}
