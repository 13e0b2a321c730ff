/**
 * Loads a kit that is seldom needed. Some browsers remember until the next reload that a module could not be
 * fetched; under another address they ask for it again.
 */
export async function importKit<Kit>(name: string, load: () => Promise<Kit>): Promise<Kit> {
  try {
    return await load();
  } catch (error) {
    if (!navigator.onLine) throw error;
    const address = import.meta.resolve(name);
    return import(/* @vite-ignore */ `${address}?again=${Date.now()}`);
  }
}
