import { isDev } from "../core/utils.ts";

export const LOCAL_SUFFIX = "__LOCAL";

/** Plugins of an author's own machine; they come from no repository. */
export const isLocalPlugin = (pluginId: string): boolean => pluginId.endsWith(LOCAL_SUFFIX);

/** The account's list names an author's own plugins on every device, but only that machine has their files. */
export const isWithinReach = ({ id }: { id: string }): boolean => isDev() || !isLocalPlugin(id);

/** Sorts by name, whatever its letters' case; equal names keep their order. */
export function sortByName<Item extends { name: string }>(items: readonly Item[]): Item[] {
  const keyOf = ({ name }: Item) => name.toLowerCase();
  return [...items].sort((a, b) => {
    const [first, second] = [keyOf(a), keyOf(b)];
    if (first === second) return 0;
    return first < second ? -1 : 1;
  });
}
