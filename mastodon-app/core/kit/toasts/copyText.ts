import { showToastNotice } from "./showToastNotice.ts";

/** Puts a text on the clipboard, and says in words whether it is there. */
export async function copyText(
  text: string,
  { done, failed }: { done: string; failed: string },
): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    showToastNotice(done);
  } catch {
    showToastNotice(failed);
  }
}
