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
