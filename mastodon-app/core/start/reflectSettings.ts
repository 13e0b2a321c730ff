import { subscribe } from "valtio";
import { states } from "../state/states.ts";
import { store } from "../storage/store.ts";

declare global {
  /** Blurs names and texts, or shows them again, for whoever shares the screen. */
  var __CLOAK__: (() => void) | undefined;
}

/** Shows on the page what style sheets go by. */
export function reflectSettings(): void {
  const { classList } = document.body;
  classList.toggle("exp-tab-bar-v2", Boolean(store.local.get("experiments-tabBarV2")));
  globalThis.__CLOAK__ = () => {
    classList.toggle("cloak");
  };
  subscribe(states, (changes) => {
    const changed = changes.flatMap(([, [member, name]]) => (member === "settings" ? name : []));
    const { shortcutsViewMode, cloakMode } = states.settings;
    if (changed.includes("cloakMode")) classList.toggle("cloak", cloakMode);
    const app = document.getElementById("app");
    if (app && changed.includes("shortcutsViewMode")) {
      app.dataset.shortcutsViewMode = (states.shortcuts.length > 0 && shortcutsViewMode) || "";
    }
  });
}
