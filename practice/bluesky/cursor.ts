import { readFileSync, writeFileSync } from "node:fs";
import type { RepoSubscription } from "@atproto/bsky";

const SAVE_DELAY_MS = 300;

/**
 * Lets the app view go on where it stopped: reading everything once more would bring back what was deleted, and
 * its notifications. Answers a function that notes the place at once.
 */
export function keepCursor({ runner }: RepoSubscription, path: string): () => void {
  try {
    runner.cursor = Number(readFileSync(path, "utf8"));
  } catch {
    // A new network is read from its beginning.
  }
  let saving: ReturnType<typeof setTimeout> | undefined;
  const save = () => {
    clearTimeout(saving);
    saving = undefined;
    if (runner.cursor !== undefined) writeFileSync(path, String(runner.cursor));
  };
  runner.opts.setCursor = async () => {
    saving ??= setTimeout(save, SAVE_DELAY_MS);
  };
  return save;
}
