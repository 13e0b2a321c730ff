import { useEffect } from "preact/hooks";
import { subscribeKey } from "valtio/utils";
import { settings } from "../../settings.ts";
import { states } from "../state/states.ts";
import { matchPath } from "./links/router.tsx";

/** Names the window while one of these routes is shown. An empty title leaves the client's name alone. */
export function useTitle(title?: string | null, route?: string | readonly string[]): void {
  const patterns = [route ?? []].flat().join("\n");

  useEffect(() => {
    const name = () => {
      const { currentLocation } = states;
      const isShown = patterns
        .split("\n")
        .some((pattern) => pattern && matchPath(pattern, currentLocation ?? ""));
      if (!isShown) return;
      document.title = title ? `${title} / ${settings.MIRELO_CLIENT_NAME}` : settings.MIRELO_CLIENT_NAME;
    };
    name();
    return subscribeKey(states, "currentLocation", name);
  }, [title, patterns]);
}
