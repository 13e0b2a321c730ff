import { lookupMessage } from "../i18n/lookupMessage.ts";
import { toast } from "./toast.ts";

/** Whether the clipboard has taken the text. "Copied" is said only then; of a failure the user hears here. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    toast.error(lookupMessage("Could not be copied to the clipboard"));
    return false;
  }
}
