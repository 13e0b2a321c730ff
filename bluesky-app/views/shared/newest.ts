import { untrack } from "../../core/signals.ts";
import { withTimeout } from "../../core/utils.ts";

const PATIENCE_MS = 5000;

/** What a form is to start from: another device may have changed it since the page asked. */
export async function getNewest<Thing>(
  known: Thing,
  { load, read }: { load: () => Promise<void>; read: () => Thing | null | undefined },
): Promise<Thing> {
  try {
    await withTimeout(load, PATIENCE_MS);
  } catch (error) {
    console.warn("A form starts from what was known before", error);
  }
  return untrack(read) ?? known;
}
