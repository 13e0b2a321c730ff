import { type ComponentType, lazy } from "react";
import { loadDmServices } from "./startDirectMessages.ts";

/** For what shows nothing until something happens: its code comes with the services, when the page has time. */
export function lazyPart<Props extends object>(fetchCode: () => Promise<ComponentType<Props>>) {
  return lazy(async () => {
    try {
      await loadDmServices();
      return { default: await fetchCode() };
    } catch (error) {
      console.error("[DM] a part could not be loaded:", error);
      return { default: () => null };
    }
  });
}
