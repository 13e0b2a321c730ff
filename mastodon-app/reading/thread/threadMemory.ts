import type { BuiltThread } from "./buildThread.ts";

/** What open threads remember of each other, so that Back finds a thread as it was left. */
export const threadMemory = {
  entries: new Map<string, BuiltThread>(),
  scrollPositions: new Map<string, number>(),
  /** By the first reply of a block, whether it was left open */
  openBlocks: new Map<string, boolean>(),
};

/** For a thread that is opened by a link: it starts afresh. */
export function clearThreadPageCache(id: string): void {
  threadMemory.entries.delete(id);
  threadMemory.scrollPositions.delete(id);
}

/** For the links in a post's own menu */
export const forgetTarget = (_event: MouseEvent, { id }: { id: string }): void => clearThreadPageCache(id);

/** Nobody comes back to these threads once their page has closed. */
export function clearThreadMemory(): void {
  for (const memory of Object.values(threadMemory)) memory.clear();
}
