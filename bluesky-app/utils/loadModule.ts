import { waitForLaterStyles } from "../startup/laterStyles.ts";

/**
 * Loads code that the first page did without. Some browsers remember until the next reload that a module could not be
 * fetched; under another address they ask for it again.
 */
export async function loadModule<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await load();
  } catch (error) {
    const address = /https?:\/\/\S+$/.exec(error instanceof Error ? error.message : "")?.[0];
    if (!address || !navigator.onLine) throw error;
    return import(/* @vite-ignore */ `${address}?again=${Date.now()}`);
  }
}

/** For what is seen: the home page's first posts come without the styles of all else. */
export async function loadStyledModule<Module>(load: () => Promise<Module>): Promise<Module> {
  const [module] = await Promise.all([loadModule(load), waitForLaterStyles()]);
  return module;
}

/** For what a press opens: when its code can't be fetched the next press tries again. */
export async function withModule<Module>(
  load: () => Promise<Module>,
  use: (module: Module) => unknown,
): Promise<void> {
  try {
    await use(await loadStyledModule(load));
  } catch (error) {
    console.error("Could not open what was asked for", error);
  }
}

const RELOADED_AT = "module-reloaded-at";
const RELOAD_PAUSE_MS = 60_000;

/** When also what a module itself imports could not be fetched, only a new page gets it; once, in case it is gone. */
export function reloadForModule(error: unknown): Promise<never> {
  const isModuleMissing = error instanceof TypeError && /module/i.test(error.message);
  const reloadedAt = Number(sessionStorage.getItem(RELOADED_AT));
  if (!isModuleMissing || !navigator.onLine || Date.now() - reloadedAt < RELOAD_PAUSE_MS) throw error;
  sessionStorage.setItem(RELOADED_AT, String(Date.now()));
  window.location.reload();
  return new Promise(() => {});
}
