import { useEffect } from "preact/hooks";
import { matchPath } from "react-router-dom";
import { subscribeKey } from "valtio/utils";
import { settings } from "../../settings.ts";
import { states } from "../state/states.ts";

/** "/:instance?/s/:id" stands for two patterns: with the server and without. */
function listPatterns(route: string | readonly string[] | undefined): readonly string[] {
  if (!route) return [];
  if (typeof route !== "string") return route;
  const whole = route.replace(/(\/:\w+)\?/g, "$1");
  return whole === route ? [route] : [whole, route.replace(/\/:\w+\?/g, "") || "/"];
}

/** Names the window while one of these routes is shown. An empty title leaves the client's name alone. */
export function useTitle(title?: string | null, route?: string | readonly string[]): void {
  const patterns = listPatterns(route).join("\n");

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
