import { type ComponentType, lazy } from "react";
import { fetchCode } from "../services/util/fetchCode.ts";
import { untilOnline } from "../services/util/untilOnline.ts";
import { loadDmServices } from "./startDirectMessages.ts";

const RETRY_AFTER_MS = 30_000;

/**
 * For what shows nothing until something happens: its code comes with the services, when the page has time, and is asked
 * for until it is there. Draw it inside a `Suspense` of its own.
 */
export function lazyPart<Props extends object>(fetchPart: () => Promise<ComponentType<Props>>) {
  return lazy(async () => {
    while (true) {
      try {
        await loadDmServices();
        return { default: await fetchCode(fetchPart) };
      } catch (error) {
        console.error("[DM] a part could not be loaded:", error);
        await untilOnline(RETRY_AFTER_MS);
      }
    }
  });
}
