import { lookupMessage } from "../i18n/lookupMessage.ts";
import { toast } from "./toast.ts";

/** Until then nobody wonders whether a press has counted. */
const SLOW_AFTER_MS = 1000;

/** Says that something is being saved while relays take their time, where nothing else on the page would show it. */
export async function showSlowSaving<T>(step: Promise<T>): Promise<T> {
  let id: string | number | undefined;
  const timer = setTimeout(() => {
    id = toast.loading(lookupMessage("Saving..."));
  }, SLOW_AFTER_MS);
  try {
    return await step;
  } finally {
    clearTimeout(timer);
    if (id !== undefined) toast.dismiss(id);
  }
}
